import { usePageStack, useRootStack } from '../../motion/pages/page_context';
import type { AgentModelView } from '../../protocol/model';
import { codeForTap } from '../../widgets/code_for_tap';
import { GroupedViewOnDemand } from '../../widgets/on_demand';
import { useOverlayHost } from '../../widgets/overlays/overlay_context';
import type { PickerAnchor } from './picker/model_picker_placement';

export interface ModelPickerRequest {
  readonly agentId: string;
  /** The agent as it is now. */
  readonly current: AgentModelView;
  /** On tablets: the tapped row, beside which the models open. Without it they open as a sheet. */
  readonly anchor?: PickerAnchor;
  /** How much of the window the sheet leaves free at the left. */
  readonly leftInset?: number;
  readonly titleText?: string;
  /** Under the title. */
  readonly subText?: string;
  /** The platform's models come after the others, with the caption `officialCap`. */
  readonly officialLast?: boolean;
  readonly officialCap?: string;
  /** Under the name of the model that the agent has. */
  readonly currentSubOverride?: string;
}

export interface PickedModel {
  /** The agent with its new model. */
  readonly agent: AgentModelView;
  /** The model's name on the sheet. */
  readonly name: string;
}

const loadPicker = codeForTap(() => import('./picker/model_picker_sheet'));

/**
 * Lets the member choose the model of an agent. The choice is stored when it is given back; undefined when the agent
 * keeps its model. Fails when the code cannot be loaded.
 */
export function useModelPicker() {
  const stack = usePageStack();
  const rootStack = useRootStack();
  const { metrics } = useOverlayHost();
  return async (request: ModelPickerRequest): Promise<PickedModel | undefined> => {
    const place = request.anchor ? rootStack : stack;
    const code = await loadPicker(place);
    return code && place.push(code.modelPickerRoute(request, metrics));
  };
}

/** The page for the member's own providers and models, for `OnDemand`. */
export const modelsPage = new GroupedViewOnDemand<object>(async () => {
  const { ModelsPage } = await import('./settings/models_page');
  return ModelsPage;
});
