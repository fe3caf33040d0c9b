/*
 * Collects a zip file and a target, sends them to the installer, and closes the sheet with the
 * installed skill's name. The form is the root page, and the target list is pushed over it as a
 * second page while it is being chosen. File, target and errors are held here and not in the
 * pages, so moving between the two keeps them. File problems appear under the file row, failures
 * of the install under the target row.
 */
import { useState } from 'react';
import type { PageEntry } from '../../../motion/pages/page_stack';
import { MeSheetFrame, MeSheetGroup } from '../../../widgets/forms/sheet_frame';
import { SheetPageStack } from '../../../widgets/forms/sheet_page_stack';
import { SheetPickPage } from '../../../widgets/forms/sheet_pick_page';
import { useSubmit } from '../../../widgets/forms/use_submit';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import * as SkillText from '../skill_text';
import type { SkillInstaller } from './skill_installer';
import { levelFor, useTargets } from './use_targets';
import { ZipRow } from './zip_row';
import { sizeError } from './zip_size';

const hint =
  '以技能目录为顶层打包（或根目录直接放 SKILL.md），必须包含 SKILL.md，不超过 5 MB。同级已有同名技能会被拒绝，需先卸载。';

/** Installs a skill from a zip file; closed with its name, which is empty when the server does not tell it. */
export function SkillInstallSheet({
  page,
  installer,
}: {
  page: PageEntry<string>;
  installer: SkillInstaller;
}) {
  const isOffline = useOfflineGuard();
  const [zip, setZip] = useState<File>();
  const [zipError, setZipError] = useState<string>();
  // Matches the value of the shared option, which is present from the first render, so the form
  // can be sent before the agents have loaded. `levelFor` turns it into a level without an agent
  // id.
  const [target, setTarget] = useState('machine');
  const [choosing, setChoosing] = useState(false);
  const { options, note } = useTargets();
  const form = useSubmit<never>({});
  // If the target is not among the options, the label falls back to the first one; the tuple type
  // guarantees that it exists.
  const { label } = options.find(({ value }) => value === target) ?? options[0];

  const pick = (file: File) => {
    // A file that is too large is not kept: at 6 MB `zip` becomes undefined and the error replaces
    // the hint, so a later submit stops at the missing file. A good file clears an earlier error.
    const error = sizeError(file.size);
    setZip(error === undefined ? file : undefined);
    setZipError(error);
    form.edited();
  };
  const submit = () => {
    // A second press during a running install ends here, as does a press while offline, before
    // anything is sent.
    if (form.busy || isOffline()) return;
    if (!zip) {
      form.edited();
      return setZipError('请先选择 zip 技能包');
    }
    void form.send(
      () => installer.install({ ...levelFor(target), zip }),
      (skill) => page.pop(skill?.name ?? ''),
      (error) => ({
        // The browser reads the file only now, when it may have changed or gone.
        text:
          error instanceof DOMException
            ? '读取文件失败，请重新选择'
            : SkillText.installFailText(error),
      }),
    );
  };

  const root = (
    <MeSheetFrame
      page={page}
      title="安装技能"
      actionLabel="安装"
      busy={form.busy}
      onAction={submit}
      testIds={{ close: 'skill-install-close', action: 'skill-install-go' }}
    >
      <MeSheetGroup
        rows={[<ZipRow key="zip" zip={zip} busy={form.busy} onPick={pick} />]}
        foot={zipError === undefined ? hint : undefined}
        error={zipError}
      />
      <MeSheetGroup
        rows={[
          <KelvoGroupRow
            key="target"
            title="安装到"
            value={label}
            valueWraps
            chevron
            chevronGap={6}
            data-testid="skill-install-target"
            onClick={() => !form.busy && setChoosing(true)}
          />,
        ]}
        foot={note}
        error={form.problem?.text}
        errorTestId="skill-install-fail"
      />
    </MeSheetFrame>
  );
  const back = () => setChoosing(false);
  const choice = (
    <SheetPickPage
      title="安装到"
      options={options}
      current={target}
      onBack={back}
      onPick={setTarget}
    />
  );
  // The root stays first in both cases; the choice page leaves the stack once `back` has reset
  // `choosing`.
  return <SheetPageStack pages={choosing ? [root, choice] : [root]} onBack={back} />;
}
