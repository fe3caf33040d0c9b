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
    const count = useRead(rows, (rows) => rows.rows.length);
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

test('another notifier takes the place of one with the same value', async () => {
  const first = new ValueNotifier('甲');
  const second = new ValueNotifier('甲');
  const Probe = ({ name }: { name: ValueNotifier<string> }) => <p>{useValue(name)}</p>;
  const screen = await render(<Probe name={first} />);
  await screen.rerender(<Probe name={second} />);
  second.value = '乙';
  await expect.element(screen.getByText('乙')).toBeVisible();
});
