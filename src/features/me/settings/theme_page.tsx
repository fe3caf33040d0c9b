import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { type ThemeMode, themeModes, themePref } from '../theme_pref';
import styles from './theme_page.module.css';

export const themeNames: Readonly<Record<ThemeMode, string>> = {
  system: '跟随系统',
  light: '浅色',
  dark: '深色',
};

const foots: Readonly<Record<ThemeMode, string>> = {
  system: '随系统的浅色 / 深色切换',
  light: '始终使用浅色外观',
  dark: '始终使用深色外观',
};

export function MeThemePage() {
  const pref = useProvider(themePref);
  const current = useValue(pref);
  return (
    <ContactsNavScaffold title="外观" titleAlways grouped>
      <div className={styles.page}>
        <KelvoGroupSection footer={foots[current]}>
          {themeModes.map((mode, index) => (
            <KelvoGroupRow
              key={mode}
              title={themeNames[mode]}
              value={
                mode === current && (
                  <span className={styles.check} role="img" aria-label="已选中">
                    <KelvoLineIcon kind="check" size={20} />
                  </span>
                )
              }
              topDivider={index > 0}
              data-testid={`me-theme-${mode}`}
              onClick={() => pref.choose(mode)}
            />
          ))}
        </KelvoGroupSection>
      </div>
    </ContactsNavScaffold>
  );
}
