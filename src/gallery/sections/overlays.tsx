/*
 * Opens the overlays from a column of buttons and prints what each one resolves to. Calls that
 * return a promise are passed to tell, which writes the settled value to the answer line, so
 * closing an overlay shows at once what its caller would receive. Sheets and cards can also be
 * opened as popovers, anchored to the rectangle of the pressed button. At the end, alert frames
 * are drawn directly in the page, without the overlay host.
 */
import { type MouseEvent, useState } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoAlertFrame } from '../../widgets/overlays/alert_frame';
import { type SheetOptions, useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useToast } from '../../widgets/overlays/overlay_context';
import { KelvoSheetItem } from '../../widgets/overlays/sheet_item';
import type { GallerySection } from '../section';

/**
 * Resolves after the given milliseconds and stands for slow work in the confirm and alert
 * examples.
 */
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function Demo() {
  const overlays = useOverlays();
  const toast = useToast();
  const [answer, setAnswer] = useState('');
  // Shows results in the order they settle, so the last one to finish stays visible. String turns
  // an undefined result into the word undefined, which keeps a dismissal without a value
  // distinguishable from the empty text at the start.
  const tell = (result: Promise<unknown>) => {
    void result.then((value) => setAnswer(String(value)));
  };
  // The same content serves both forms: isPopover only makes the items compact. The first item
  // pops the page with 'camera', which becomes the answer; the second shows a toast and leaves the
  // sheet open, so that the toast can be seen together with it.
  const sheet = (options: SheetOptions) =>
    tell(
      overlays.showSheet<string>(
        (page, isPopover) => (
          <>
            <h2 style={{ margin: '12px 10px', fontSize: 17 }}>更换头像</h2>
            <KelvoSheetItem
              icon={<KelvoLineIcon kind="camera" size={20} />}
              label="拍照"
              compact={isPopover}
              onClick={() => page.pop('camera')}
            />
            <KelvoSheetItem
              icon={<KelvoLineIcon kind="image" size={20} />}
              label="从相册选择"
              compact={isPopover}
              onClick={() => toast.show('ok', '浮在面板之上')}
            />
          </>
        ),
        options,
      ),
    );
  // Must be called while the click is being handled, because React clears currentTarget
  // afterwards. The rectangle is a snapshot in viewport coordinates and doesn't follow the button
  // if the page scrolls later.
  const at = (event: MouseEvent) => event.currentTarget.getBoundingClientRect();
  return (
    <div style={{ display: 'grid', gap: 12, padding: 16 }}>
      <p>Answer: {answer}</p>
      <button type="button" onClick={() => sheet({})}>
        sheet
      </button>
      <button type="button" onClick={(event) => sheet({ preferPopover: true, anchor: at(event) })}>
        popover
      </button>
      <button type="button" onClick={() => tell(openCard(overlays))}>
        card
      </button>
      <button type="button" onClick={(event) => tell(openCard(overlays, at(event)))}>
        card as a popover
      </button>
      <button
        type="button"
        onClick={() =>
          tell(
            overlays.confirmDanger({
              title: '删除智能体？',
              message: (
                <>
                  <b>小岛</b> 和它的记忆会一起删除，无法恢复。
                </>
              ),
              confirmLabel: '删除',
            }),
          )
        }
      >
        confirmDanger
      </button>
      <button
        type="button"
        onClick={() =>
          tell(
            overlays.confirmCaution({
              title: '停止当前任务？',
              message: '已经完成的步骤会保留。',
              confirmLabel: '停止',
            }),
          )
        }
      >
        confirmCaution
      </button>
      <button
        type="button"
        onClick={() =>
          tell(
            overlays.confirmObject({
              head: <h2 style={{ margin: 0, fontSize: 17 }}>发送给 设计组</h2>,
              preview: <p>季度报告.pdf</p>,
              // Keeps the action pending for one second, so the busy state can be seen. The void
              // turns the unknown result of wait into undefined, the type a run without a result
              // needs.
              run: async () => void (await wait(1000)),
            }),
          )
        }
      >
        confirmObject
      </button>
      <button
        type="button"
        onClick={() =>
          tell(
            overlays.actionAlert(
              async (text) => {
                await wait(600);
                // A returned string is the error to show, undefined means success. The comparison
                // is exact: OK passes after 600 ms, while any other text, ok included, yields the
                // message. The renaming example further down returns its message every time, so it
                // shows the failing path only.
                return text === 'OK' ? undefined : '兑换码无效，请核对后重试';
              },
              {
                title: '输入兑换码',
                confirmLabel: '兑换',
                field: { kind: 'code', placeholder: 'OK' },
              },
            ),
          )
        }
      >
        actionAlert, code
      </button>
      <button
        type="button"
        onClick={() =>
          tell(
            overlays.actionAlert(async () => '没能改名，请检查网络后重试', {
              title: '设备改名',
              body: '其他设备上也会显示这个名字。',
              confirmLabel: '保存',
              field: { kind: 'text', value: '我的平板' },
            }),
          )
        }
      >
        actionAlert, text
      </button>
      <Frames />
    </div>
  );
}

const noop = () => {};

/** The frame of alerts whose state a screen keeps itself, with one, two and more buttons. */
function Frames() {
  // Drives just the first frame. Turning it swaps title, body and buttons together, and sizeKey
  // goes from 'false' to 'true' in the same render, so the key changes exactly when the content
  // does.
  const [loading, setLoading] = useState(false);
  const turn = () => setLoading(!loading);
  return (
    <>
      <KelvoAlertFrame
        title={loading ? '正在下载' : '发现新版本'}
        body={loading ? undefined : '修复了一些问题。点按更新，卡片会换成另一面，并随之改变高度。'}
        sizeKey={String(loading)}
        actions={
          loading
            ? [{ label: '取消', onClick: turn }]
            : [
                { label: '稍后', onClick: noop },
                { label: '更新', primary: true, onClick: turn },
              ]
        }
      />
      <KelvoAlertFrame
        title="设备已退出"
        body="这台设备上的登录已经失效。"
        actions={[{ label: '知道了', primary: true, onClick: noop }]}
      />
      <KelvoAlertFrame
        title="发现新版本"
        error="没能下载，请检查网络后重试"
        actions={[
          { label: '稍后', onClick: noop },
          { label: '更新', primary: true, onClick: noop },
        ]}
      />
      <KelvoAlertFrame
        title="发现新版本"
        actions={[
          { label: '稍后再提醒我', onClick: noop },
          { label: '跳过', onClick: noop },
          { label: '现在下载并安装', primary: true, onClick: noop },
        ]}
      />
    </>
  );
}

/**
 * Takes the overlays as an argument because it runs inside click handlers, where hooks can't be
 * called. With an anchor the card prefers to be a popover, without one it doesn't. The notifier is
 * created for each call, so one card's state can't leak into the next.
 */
function openCard(overlays: ReturnType<typeof useOverlays>, anchor?: DOMRect) {
  const behind = new ValueNotifier(false);
  // Raises behind for as long as the further sheet is open: it is true before the sheet is
  // requested and goes back to false only once the promise of showSheet has resolved. The card
  // receives the same notifier, so it can respond without being opened again.
  const openFurther = async () => {
    behind.value = true;
    await overlays.showSheet(() => <p style={{ height: 200 }}>更多</p>);
    behind.value = false;
  };
  return overlays.showCard(
    () => (
      <div style={{ height: 500, padding: 20 }}>
        <h2>陈岛</h2>
        <button type="button" onClick={() => void openFurther()}>
          更多
        </button>
      </div>
    ),
    { behind, anchor, preferPopover: anchor !== undefined },
  );
}

export default { title: 'Overlays', Demo } satisfies GallerySection;
