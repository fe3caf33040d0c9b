const messages = {
  invalidKey: '附件地址不合法',
  auth: '附件鉴权失败',
  notFound: '附件不存在',
  http: '附件下载失败',
  network: '网络异常，下载中断',
  disk: '本地磁盘写入失败',
  integrity: '附件内容校验不合',
  cancelled: '下载已取消',
  internal: '缓存下载异常',
};

/** Why an attachment did not get into the cache. */
export type CacheErrorCode = keyof typeof messages;

/** Its message is for the member. */
export class CacheError extends Error {
  readonly code: CacheErrorCode;

  constructor(code: CacheErrorCode) {
    super(messages[code]);
    this.code = code;
  }
}

/** What `work` gives; any failure of it becomes one with this code. */
export async function orFail<T>(code: CacheErrorCode, work: Promise<T>): Promise<T> {
  try {
    return await work;
  } catch {
    throw new CacheError(code);
  }
}
