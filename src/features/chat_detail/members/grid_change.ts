import { playable } from '../../../motion/list/list_motion_plan';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';

type Members = readonly ChatDetailMemberCellVm[];

/** How the members in a grid come to stand as they do now. */
export interface GridChange {
  /** Where those stood who have another place now, by id. */
  readonly moved: ReadonlyMap<string, number>;
  /** In which order the new ones come, by id. */
  readonly entered: ReadonlyMap<string, number>;
  readonly left: readonly { readonly member: ChatDetailMemberCellVm; readonly from: number }[];
}

export const noChange: GridChange = { moved: new Map(), entered: new Map(), left: [] };

/** Undefined when everybody is where they were. What is too much to be followed is just there. */
export function gridChange(before: Members, after: Members): GridChange | undefined {
  const oldIds = before.map(({ id }) => id);
  const newIds = after.map(({ id }) => id);
  if (oldIds.length === newIds.length && oldIds.every((id, i) => id === newIds[i]))
    return undefined;
  if (!playable(oldIds, newIds)) return noChange;
  const places = new Map(oldIds.map((id, i) => [id, i]));
  const staying = new Set(newIds);
  return {
    moved: new Map(
      newIds.flatMap((id, i) => {
        const from = places.get(id);
        return from === undefined || from === i ? [] : [[id, from] as const];
      }),
    ),
    entered: new Map(newIds.filter((id) => !places.has(id)).map((id, order) => [id, order])),
    left: before.flatMap((member, from) => (staying.has(member.id) ? [] : [{ member, from }])),
  };
}
