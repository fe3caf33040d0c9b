import { readFileSync } from 'node:fs';
import { Random } from '../core/random';
import { drawPicture } from '../drawing/picture';
import { playWav, speakWav, wavSize } from '../drawing/wav';
import type { Draft, Media } from '../world/message';
import type { World } from '../world/world';
import { longReport } from './texts/reports';

const PICTURE_SIZES = [
  [1200, 800],
  [900, 1200],
  [1080, 1080],
  [1280, 720],
  [720, 1560],
  [640, 480],
] as const;
const PICTURES = 24;
const CAPTIONS = [
  '',
  '',
  '',
  '刚拍的',
  '看这里',
  '最新的稿子，右上角改了',
  '这样行吗？',
  '现场就是这样',
];

const DOCUMENTS = [
  '需求说明_v3.md',
  '用户访谈纪要.md',
  '上线检查清单.txt',
  '季度数据汇总.csv',
  '接口约定.json',
  '复盘记录（终稿）.md',
  'release-notes.txt',
  '客户名单_2024.csv',
];
const LYRICS = `窗外的雨慢慢停
路灯一盏一盏醒
你说明天会是晴
我信

把没说完的话折成船
放进今晚的河湾
它会顺着风去找你
不急`;

/** Messages with something attached, ready to be sent by anybody. */
export function attachmentDrafts(world: World): readonly Draft[] {
  const random = new Random('attachments');
  const pictures = Array.from({ length: PICTURES }, (_, index) => {
    const size = PICTURE_SIZES[index % PICTURE_SIZES.length] ?? PICTURE_SIZES[0];
    return picture(world, index, size, random.pick(CAPTIONS));
  });
  const documents = DOCUMENTS.map((name) => file(document(world, name, random)));
  const voices = Array.from({ length: 8 }, (_, index) => file(voice(world, index, random)));
  return [...pictures, ...documents, ...voices, ...music(world), video(world)];
}

const file = (media: Media): Draft => ({ msgType: 'file', media });

function picture(
  world: World,
  index: number,
  [w, h]: readonly [number, number],
  text: string,
): Draft {
  const name = `IMG_${2041 + index * 7}.png`;
  const url = world.files.promise(`/uploads/pictures/${name}`, () => ({
    body: drawPicture(name, w, h),
    mime: 'image/png',
    name,
  }));
  return { msgType: 'image', text, media: { url, name, mime: 'image/png', w, h } };
}

const DOCUMENT_TYPES: Readonly<Record<string, string>> = {
  md: 'text/markdown',
  txt: 'text/plain',
  csv: 'text/csv',
  json: 'application/json',
};

function document(world: World, name: string, random: Random): Media {
  const extension = name.split('.').pop() ?? '';
  const mime = DOCUMENT_TYPES[extension] ?? 'application/octet-stream';
  const rows = Array.from({ length: 40 }, (_, index) => [
    `2024-${String((index % 12) + 1).padStart(2, '0')}`,
    random.between(100, 9000),
    `${random.between(10, 99)}%`,
  ]);
  const text =
    extension === 'csv'
      ? `\uFEFF月份,订单,完成率\n${rows.map((row) => row.join(',')).join('\n')}\n`
      : extension === 'json'
        ? JSON.stringify({ version: 3, retry: { max: 5 }, regions: ['cn', 'sg', 'eu'] }, null, 2)
        : longReport(random);
  const body = Buffer.from(text);
  return { url: world.files.add({ body, mime, name }), name, size: body.length, mime };
}

function voice(world: World, index: number, random: Random): Media {
  const seconds = random.between(2, 18);
  const name = `kelvo-voice-${index + 1}.wav`;
  const url = world.files.promise(`/uploads/voices/${name}`, () => ({
    body: speakWav(name, seconds),
    mime: 'audio/wav',
    name,
  }));
  return { url, name, size: wavSize(seconds), mime: 'audio/wav' };
}

function music(world: World): Draft[] {
  const songs = [
    { name: '雨停之后.wav', mediaMeta: { role: 'music', lyrics: LYRICS } },
    { name: '午后的小路.wav', mediaMeta: { role: 'instrumental' } },
  ] as const;
  return songs.map(({ name, mediaMeta }, index) => {
    const url = world.files.promise(`/uploads/music/${index + 1}.wav`, () => ({
      body: playWav(name, 24),
      mime: 'audio/wav',
      name,
    }));
    return file({ url, name, size: wavSize(24), mime: 'audio/wav', mediaMeta });
  });
}

/** A boat of paper sails past a setting sun: eight seconds, drawn frame by frame. */
function video(world: World): Draft {
  const name = '纸船.webm';
  const body = readFileSync(new URL('./paper_boat.webm', import.meta.url));
  const url = world.files.add({ body, mime: 'video/webm', name });
  return file({ url, name, size: body.length, mime: 'video/webm', w: 640, h: 360 });
}
