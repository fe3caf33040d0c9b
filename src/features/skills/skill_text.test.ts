/*
 * Pins the wording helpers for skills, the removal of front matter and the size limit of a package
 * to exact results. Tables run one assertion for each row, and the skill and usage views are built
 * through `fromJson`, so rows can leave out optional fields.
 */
import { expect, test } from 'vitest';
import { KelvoApiError } from '../../core/kelvo_api_error';
import { SkillItemView, SkillUsageSummaryView } from '../../protocol/skill';
import { stripFrontMatter } from './detail/front_matter';
import { formatBytes, sizeError } from './install/zip_size';
import * as SkillText from './skill_text';

test.each([
  [{ level: 'agent', agentId: 'a1', agentName: '小满' }, '私有 · 小满'],
  [{ level: 'agent', agentId: 'a1' }, '私有 · a1'],
  [{ level: 'org' }, '组织'],
  [{ level: 'team' }, 'team'],
])('%o is for %s', (fields, text) => {
  expect(SkillText.levelText(SkillItemView.fromJson({ dirName: 'a', ...fields }))).toBe(text);
});

test('a skill that was never read says so, but not in the archive', () => {
  // Months count from zero here, so 2 is March. The parts are local time, as is the expected text.
  const usage = SkillUsageSummaryView.fromJson({
    readCount: 3,
    lastReadAtMs: new Date(2024, 2, 5, 9, 7, 3).getTime(),
  });
  expect(SkillText.usedLine(usage, true)).toBe('已使用 3 次 · 最近 2024-03-05 09:07:03');
  expect(SkillText.usedLine({ ...usage, readCount: 0 }, false)).toBe('尚未被 Agent 使用');
  expect(SkillText.usedLine(undefined, true)).toBe('');
});

const error = (status: number, error: string, code?: string) =>
  new KelvoApiError({ status, error, code });

// The third column is the heading that the install text puts before a general reason. Rows without
// it expect the same words from both functions, so `head` falls back to an empty string.
test.each([
  [error(0, '', 'AGENT_OFFLINE'), 'Agent 服务未连接，无法完成操作'],
  [error(503, '', 'RELAY_TIMEOUT'), 'Agent 服务响应超时，结果未知，请刷新后确认'],
  [error(404, ' 技能不存在 '), '技能不存在'],
  [error(404, 'HTTP 404'), '请求没有被服务器接受，请稍后重试。', '技能没有安装：'],
  [error(503, '内部细节'), '服务器暂时出了问题，请稍后重试。', '技能没有安装：'],
])('%s reads: %s', (error, text, head = '') => {
  expect(SkillText.errText(error)).toBe(text);
  expect(SkillText.installFailText(error)).toBe(head + text);
});

// A byte order mark, CRLF and a space after the closing dashes are accepted, and what remains then
// has plain LF. Without a closing line the text comes back untouched, CRLF included.
test.each([
  ['---\nname: a\n---\n# A\n', '# A\n'],
  ['\uFEFF---\r\nname: a\r\n--- \r\n# A\r\n', '# A\n'],
  ['---\n---', ''],
  ['---\r\nname: a\r\n# A', '---\r\nname: a\r\n# A'],
  ['---\n---- x\n---\n# A', '---\n---- x\n---\n# A'],
  ['# A\n---\nb\n---\n', '# A\n---\nb\n---\n'],
])('%j without its front matter is %j', (text, rest) => {
  expect(stripFrontMatter(text)).toBe(rest);
});

// The unit is chosen before rounding: 1048575 bytes are below 1 MB, and 1048575 / 1024 rounds to
// 1024.0 KB.
test.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1024 * 1024 - 1, '1024.0 KB'],
  [5 * 1024 * 1024, '5.0 MB'],
])('%i bytes are %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

test('a package may have 5 MB and not a byte more', () => {
  expect(sizeError(5 * 1024 * 1024)).toBeUndefined();
  expect(sizeError(5 * 1024 * 1024 + 1)).toContain('超过 5.0 MB 上限');
});
