import { KelvoApiError } from './kelvo_api_error';

/** The server's own words for why it refused something; undefined when it gave none that help the member. */
export function apiMessage(error: unknown): string | undefined {
  if (!(error instanceof KelvoApiError) || error.status === 0 || error.status >= 500) return;
  const text = error.error.trim();
  return text.startsWith('HTTP ') ? undefined : text || undefined;
}

/** Why something failed, as a whole sentence. */
export function reason(error: unknown): string {
  if (!(error instanceof KelvoApiError) || error.status === 0) {
    return '无法连接服务器，请检查网络后重试。';
  }
  if (error.status >= 500) return '服务器暂时出了问题，请稍后重试。';
  return apiMessage(error) ?? '请求没有被服务器接受，请稍后重试。';
}

/** The same behind a `head` that names what failed, such as 没能保存设置; the server's words stand alone. */
export function headed(error: unknown, head: string): string {
  return apiMessage(error) ?? `${head}：${reason(error)}`;
}
