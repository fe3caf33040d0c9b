import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ChangeNotifier, ValueNotifier } from './notifier';
import { useRead, useValue } from './use_value';

test('a view renders again only when what it read has changed', async () => {
  class Rows extends ChangeNotifier {
    rows = ['a'];
    set(rows: string[]) {
      this.rows = rows;
      this.notify();
    }
  }
  const rows = new Rows();
  const name = new ValueNotifier('甲');
  let renders = 0;
  function Probe() {
    renders++;
    const count = useRead(rows, () => rows.rows.length);
    return (
      <p>
        {useValue(name)} {count}
      </p>
    );
  }
  const screen = await render(<Probe />);
  await expect.element(screen.getByText('甲 1')).toBeVisible();

  rows.set(['b']);
  name.value = '乙';
  await expect.element(screen.getByText('乙 1')).toBeVisible();
  rows.set(['b', 'c']);
  await expect.element(screen.getByText('乙 2')).toBeVisible();
  expect(renders).toBe(3);
});
