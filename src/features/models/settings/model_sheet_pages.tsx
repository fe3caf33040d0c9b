/*
 * Picks a page by its name and lays it over the model form. Most pages set one value through
 * `onChange`; the page of levels only leads on to a page for a single level. Pick pages deal in
 * strings, so the adaptive flag and the levels are turned into option strings for display and back
 * again when one is picked. The pages keep no state of their own, so what they show follows the
 * form's values.
 */
import * as AgentThinkingLevels from '../../../protocol/agent_thinking_levels';
import type { ProviderModelConfigView } from '../../../protocol/provider_config';
import type { ThinkingLevelMap } from '../../../protocol/thinking_caps';
import { MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { SheetPage } from '../../../widgets/forms/sheet_page';
import { SheetPickPage } from '../../../widgets/forms/sheet_pick_page';
import { NavRow } from './form_rows';
import type { ModelFormValues } from './model_form';
import * as ModelOptions from './model_options';
import * as ModelThinking from './model_thinking';

/**
 * Taken from the protocol's list, so a level added there gets its page name in the type below as
 * well.
 */
type Level = (typeof AgentThinkingLevels.thinkingLevels)[number]['level'];
export type ModelSheetPageName = 'api' | 'format' | 'adaptive' | 'levels' | `level-${Level}`;

interface PageProps {
  values: ModelFormValues;
  /** The stored one. */
  model: ProviderModelConfigView | undefined;
  onBack: () => void;
  onOpen: (page: ModelSheetPageName) => void;
  onChange: (changes: Partial<ModelFormValues>) => void;
}

/** A page over the model's form, on which one of its values is chosen. */
export function ModelSheetPage({ name, ...props }: PageProps & { name: ModelSheetPageName }) {
  const { values, onBack, onChange } = props;
  switch (name) {
    case 'api':
      return (
        <SheetPickPage
          title="API 协议"
          options={ModelOptions.apiOptions}
          current={values.api}
          onBack={onBack}
          onPick={(api) => onChange({ api })}
        />
      );
    case 'format':
      return (
        <SheetPickPage
          title="思考格式"
          options={ModelOptions.formatOptions(values.thinkingFormat)}
          current={values.thinkingFormat}
          foot="仅 OpenAI 兼容通道消费；默认自动检测"
          onBack={onBack}
          onPick={(thinkingFormat) => onChange({ thinkingFormat })}
        />
      );
    // The form holds a boolean here: `'adaptive'` stands for true and the empty option for false.
    case 'adaptive':
      return (
        <SheetPickPage
          title="思考字段格式"
          options={ModelOptions.adaptiveOptions}
          current={values.adaptive ? 'adaptive' : ''}
          foot="新模型要求 adaptive：选默认会 400 或恒空回复"
          onBack={onBack}
          onPick={(value) => onChange({ adaptive: value === 'adaptive' })}
        />
      );
    case 'levels':
      return <LevelsPage {...props} />;
    // Only level pages are left, so `level-max` is cut to `max`. A new page name needs its own
    // case above, or it would be read as a level.
    default:
      return <LevelPage {...props} level={name.slice('level-'.length)} />;
  }
}

function titleOf(level: string): string {
  return `${AgentThinkingLevels.thinkName(level)} ${level}`;
}

function LevelsPage({ values, model, onBack, onOpen }: PageProps) {
  return (
    <SheetPage title="等级映射" onBack={onBack}>
      <MeSheetGroup
        rows={AgentThinkingLevels.thinkingLevels.map(({ level }) => {
          const gated = ModelThinking.isGated(level, values, model);
          // A gated level shows as unavailable whatever was chosen for it. The choice itself stays
          // in `values.levels` and shows again once the level is no longer gated. Otherwise
          // undefined means not set, null means not offered, and a text is shown as it is.
          const value = gated ? null : values.levels[level];
          return (
            <NavRow
              key={level}
              label={titleOf(level)}
              value={
                value === undefined
                  ? ModelThinking.notSetName(model?.defaultThinkingLevelMap, level)
                  : (value ?? ModelOptions.unavailableLevel)
              }
              valueMuted={gated || value === undefined}
              enabled={!gated}
              onClick={() => onOpen(`level-${level}`)}
              data-testid={`level-${level}`}
            />
          );
        })}
        foot={ModelThinking.levelsFoot(values, model)}
      />
    </SheetPage>
  );
}

function LevelPage({ values, model, level, onBack, onChange }: PageProps & { level: string }) {
  const current = values.levels[level];
  return (
    <SheetPickPage
      title={titleOf(level)}
      options={ModelOptions.levelOptions(current, model?.defaultThinkingLevelMap, level)}
      current={ModelOptions.levelOption(current)}
      onBack={onBack}
      onPick={(option) => onChange({ levels: withLevel(values.levels, level, option) })}
    />
  );
}

/**
 * Returns a new map and leaves the given one alone. The level's key is taken out first and put
 * back only if there is a value: unsetting `max` in `{ low: 'low', max: null }` leaves `{ low:
 * 'low' }`, while picking the unavailable option stores null.
 */
function withLevel(levels: ThinkingLevelMap, level: string, option: string): ThinkingLevelMap {
  const { [level]: _, ...others } = levels;
  const value = ModelOptions.levelOfOption(option);
  return value === undefined ? others : { ...others, [level]: value };
}
