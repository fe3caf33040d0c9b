/*
 * Takes uploads in and hands stored files out. The calls of `mediaCalls` act for a signed-in
 * member: they issue a ticket, store a file or look up an attachment's address. The file itself is
 * then fetched through `fileCalls`, where the ticket in the query is checked before the file is
 * looked up, and `sendFile` answers with the whole body or one range of it.
 */
import multipart from '@fastify/multipart';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { ApiError, invalid, notFound } from '../core/api_error';
import { imageSize } from '../core/image_size';
import type { Call } from '../core/request_values';
import type { StoredFile } from '../world/files';
import type { ServerContext } from './context';

const MAX_UPLOAD = 200 * 1024 * 1024;
const tooLarge = new ApiError(413, 'FILE_TOO_LARGE', '文件超过 200 MB，没有发出');
/** Types that a browser may show in place; everything else is handed over as a download. */
const SHOWN_INLINE = /^(image\/(png|jpeg|gif|webp|bmp)|audio\/|video\/|application\/pdf)/;

export async function mediaCalls(app: FastifyInstance, { world, signIn }: ServerContext) {
  // Awaited so that `request.file` is in place before the upload route is added.
  await app.register(multipart, { limits: { fileSize: MAX_UPLOAD, files: 1 } });

  app.get('/api/auth/media-ticket', async ({ token }) => ({ ticket: signIn.newTicket(token) }));

  app.post('/api/upload', async (request) => {
    const part = await request.file();
    if (!part) throw invalid('没有收到文件');
    // Reads the whole file into memory. Going over the size limit makes this fail with status 413,
    // which is replaced by the app's own error; other failures pass through unchanged.
    const body = await part.toBuffer().catch((error) => {
      throw error.statusCode === 413 ? tooLarge : error;
    });
    const file = { body, name: part.filename, mime: part.mimetype };
    const { name, mime } = file;
    return { url: world.files.add(file), name, size: body.length, mime, ...imageSize(body) };
  });

  app.get<Call<'attachmentId'>>(
    '/api/attachments/:attachmentId/download-url',
    async ({ params, member }) => {
      const attachment = world.attachments.get(params.attachmentId);
      // An attachment in a place the member is not in is reported as if it did not exist.
      if (!attachment || !world.isIn(attachment.placeId, member.id)) throw notFound('附件');
      const { url, fileName } = attachment;
      return { url, fileName };
    },
  );
}

/** Files themselves: a ticket in the address admits, the bearer token plays no part. */
export function fileCalls(app: FastifyInstance, { world, signIn }: ServerContext): void {
  app.get<Call<'*'>>('/uploads/*', async (request, reply) => {
    const { mt } = request.query;
    if (!mt) throw new ApiError(401, 'MEDIA_TICKET_REQUIRED', '缺少媒体票据');
    // Checked before the lookup, so without a valid ticket nobody learns which files exist.
    if (!signIn.admits(mt)) throw new ApiError(403, 'MEDIA_TICKET_INVALID', '媒体票据已失效');
    const file = world.files.get(`/uploads/${request.params['*']}`);
    if (!file) throw notFound('文件');
    return sendFile(request, reply, file);
  });
}

/** Sends the file or the part that was asked for, which players need to seek. */
function sendFile(request: FastifyRequest, reply: FastifyReply, { body, mime, name }: StoredFile) {
  // HTML and SVG are not on the list and are therefore downloaded.
  const place = SHOWN_INLINE.test(mime) ? 'inline' : 'attachment';
  // The name is percent-encoded because header values cannot carry characters such as Chinese ones
  // directly. Caching for a year fits uploads, whose address holds the digest of their content:
  // changed content gets a new address.
  reply.headers({
    'content-type': mime,
    'content-disposition': `${place}; filename*=UTF-8''${encodeURIComponent(name)}`,
    'x-content-type-options': 'nosniff',
    // A page that somebody uploaded must not act as part of the app, whose address it has.
    'content-security-policy': 'sandbox',
    'cache-control': 'private, max-age=31536000, immutable',
    'accept-ranges': 'bytes',
  });
  const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '');
  // A missing or malformed range, or several at once, is answered with the whole file.
  if (!range || (!range[1] && !range[2])) return reply.send(body);
  // Without a first number the second counts from the end: for 20 bytes `bytes=-5` starts at 15,
  // and `bytes=-50` is held at 0.
  const start = range[1] ? Number(range[1]) : Math.max(0, body.length - Number(range[2]));
  // An end beyond the file is cut to its last byte, so `bytes=10-99` of 20 bytes ends at 19.
  const end = range[1] && range[2] ? Math.min(Number(range[2]), body.length - 1) : body.length - 1;
  // Catches a start behind the end of the file as well as a reversed range such as `bytes=5-3`.
  if (start > end) return reply.code(416).header('content-range', `bytes */${body.length}`).send();
  reply.code(206).header('content-range', `bytes ${start}-${end}/${body.length}`);
  // Ranges include their last byte but `subarray` does not, hence the 1: `bytes=10-18` gives 9
  // bytes.
  return reply.send(body.subarray(start, end + 1));
}
