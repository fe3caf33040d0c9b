import type { Browser, CDPSession } from 'playwright';

type Answer = Readonly<Record<string, unknown>>;

/**
 * A device of its own, whose pages run as they do for members. Playwright watches the requests of its own pages, and for
 * the first of them the browser reads the whole script a second time.
 */
export class UnwatchedDevice {
  readonly browser: CDPSession;
  readonly #contextId: string;

  private constructor(browser: CDPSession, contextId: string) {
    this.browser = browser;
    this.#contextId = contextId;
  }

  static async open(browser: Browser): Promise<UnwatchedDevice> {
    const session = await browser.newBrowserCDPSession();
    const { browserContextId } = await session.send('Target.createBrowserContext');
    return new UnwatchedDevice(session, browserContextId);
  }

  async openPage(url: string): Promise<UnwatchedPage> {
    const browserContextId = this.#contextId;
    const { targetId } = await this.browser.send('Target.createTarget', { url, browserContextId });
    const { sessionId } = await this.browser.send('Target.attachToTarget', { targetId });
    const page = new UnwatchedPage(this.browser, targetId, sessionId);
    while ((await page.run(() => location.href)) !== url) {}
    return page;
  }

  async close(): Promise<void> {
    await this.browser.send('Target.disposeBrowserContext', { browserContextId: this.#contextId });
    await this.browser.detach();
  }
}

export class UnwatchedPage {
  readonly #browser: CDPSession;
  readonly #targetId: string;
  readonly #sessionId: string;
  #lastId = 0;

  constructor(browser: CDPSession, targetId: string, sessionId: string) {
    this.#browser = browser;
    this.#targetId = targetId;
    this.#sessionId = sessionId;
  }

  /** Runs it in the page, and gives what it promises. */
  async run<Result, Arg = undefined>(act: (arg: Arg) => Result, arg?: Arg) {
    // The loader of the benchmarks wraps functions in a helper that the page does not know.
    const expression = `globalThis.__name = (f) => f; (${act})(${JSON.stringify(arg)})`;
    const { result } = await this.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    return (result as { value: Awaited<Result> }).value;
  }

  async send(method: string, params: object = {}): Promise<Answer> {
    const id = ++this.#lastId;
    const sessionId = this.#sessionId;
    const answer = new Promise<Answer>((resolve) => {
      const hear = (reply: { sessionId: string; message: string }) => {
        const { id: answered, result } = JSON.parse(reply.message);
        if (reply.sessionId !== sessionId || answered !== id) return;
        this.#browser.off('Target.receivedMessageFromTarget', hear);
        resolve(result);
      };
      this.#browser.on('Target.receivedMessageFromTarget', hear);
    });
    const message = JSON.stringify({ id, method, params });
    await this.#browser.send('Target.sendMessageToTarget', { sessionId, message });
    return answer;
  }

  async close(): Promise<void> {
    await this.#browser.send('Target.closeTarget', { targetId: this.#targetId });
  }
}
