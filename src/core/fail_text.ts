import { KelvoApiError } from './kelvo_api_error';

/*
 * How the member is told of a failed call, read as `FailText.reason(error)`.
 */

/** What the server said, or that it didn't answer; undefined when a bare status is all there is. */
export function wordsOf(error: unknown): string | undefined {
  const text = error instanceof KelvoApiError ? error.error.trim() : '';
  return text === '' || /^HTTP \d{3}$/.test(text) ? undefined : text;
}

/** The server's own words for why it refused something; undefined when it gave none that help the member. */
export function apiMessage(error: unknown): string | undefined {
  const isRefusal = error instanceof KelvoApiError && error.status > 0 && error.status < 500;
  return isRefusal ? wordsOf(error) : undefined;
}

/** Why something failed, as a whole sentence of our own. */
export function plainReason(error: unknown): string {
  if (!(error instanceof KelvoApiError) || error.status === 0) {
    return '无法连接服务器，请检查网络后重试。';
  }
  return error.status < 500
    ? '请求没有被服务器接受，请稍后重试。'
    : '服务器暂时出了问题，请稍后重试。';
}

/** The same, in the server's words where they help. */
export function reason(error: unknown): string {
  return apiMessage(error) ?? plainReason(error);
}

/** The reason behind a `head` that names what failed, such as 没能保存设置; the server's words stand alone. */
export function headed(error: unknown, head: string): string {
  return apiMessage(error) ?? `${head}：${plainReason(error)}`;
}
