import { KelvoApiError } from '../../../core/kelvo_api_error';

/** Why a call failed, when there is nothing better to say. */
export function failureText(error: unknown): string {
  if (!(error instanceof KelvoApiError) || error.status === 0) {
    return '无法连接服务器，请检查网络后重试。';
  }
  return error.status < 500
    ? '请求没有被服务器接受，请稍后重试。'
    : '服务器暂时出了问题，请稍后重试。';
}
