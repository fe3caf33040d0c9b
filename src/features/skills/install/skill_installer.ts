import type { KelvoRestClient } from '../../../data/api/kelvo_rest_client';
import { type KeptCalls, MadeOnce } from '../../../data/made_once';
import type { ProjectPagedList } from '../../../data/project_paged_list';
import type { SkillItemView } from '../../../protocol/skill';
import { keyOf } from '../skill_text';

interface SkillPackage {
  readonly level: string;
  readonly agentId?: string;
  readonly zip: File;
}

type Installing = SkillPackage & { readonly file: string };

/** The server refuses a skill that is there already, though its answer to the first call may have been lost. */
export class SkillInstaller {
  readonly #list: ProjectPagedList<SkillItemView>;
  readonly #once: MadeOnce<Installing, SkillItemView | undefined, readonly string[]>;

  constructor(
    client: Pick<KelvoRestClient, 'installSkill' | 'pageSkills'>,
    list: ProjectPagedList<SkillItemView>,
    kept: KeptCalls,
  ) {
    this.#list = list;
    this.#once = new MadeOnce(kept, {
      kind: 'skill',
      make: (skill) => client.installSkill(skill),
      idOf: (skill) => (skill ? keyOf(skill) : ''),
      known: () => (list.nextCursor === undefined ? list.items.map(keyOf) : undefined),
      async find({ level, agentId }, known) {
        const { skills } = await client.pageSkills({ limit: 200 });
        return skills.filter(
          (one) =>
            !one.archived &&
            one.level === level &&
            one.agentId === agentId &&
            !known.includes(keyOf(one)),
        );
      },
    });
  }

  /** Nothing when the server does not describe what it installed; fails with its error. */
  install(skill: SkillPackage): Promise<SkillItemView | undefined> {
    const { name, size, lastModified } = skill.zip;
    const file = [name, size, lastModified].join();
    return this.#list.changing(this.#once.make({ ...skill, file }));
  }
}
