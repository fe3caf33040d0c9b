/*
 * Wraps the skill endpoints of the REST API: each method builds a query or body, sends it through
 * the given `RestVerbs` and turns the untyped reply into a protocol view. Failures of the request
 * pass through unchanged, and a reply of the wrong shape is treated method by method, as an error,
 * as undefined or as false.
 */
import { asBool, asMap } from '../../core/wire_json';
import { readPage } from '../../protocol/page';
import {
  SkillDetailView,
  SkillItemView,
  SkillListResult,
  type SkillLocator,
  SkillUsageStatView,
} from '../../protocol/skill';
import { badReply, mapOrFail, type RestVerbs, uploadTimeout } from './rest_verbs';

const largestPackage = 5 * 1024 * 1024;

/** The skills on the member's machine. */
export const skillApi = (verbs: RestVerbs) => ({
  async pageSkills(page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    // An undefined cursor or limit is dropped from the query.
    const query = { view: 'page', cursor, limit };
    return SkillListResult.fromJson(await verbs.get('/api/skills', { query }));
  },

  /** How much each agent uses a skill. */
  async pageSkillUsage(dirName: string, page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    const reply = await verbs.get('/api/skills/usage', { query: { dirName, cursor, limit } });
    return readPage(reply, 'usageStats', SkillUsageStatView);
  },

  async getSkillDetail(skill: SkillLocator) {
    const reply = await verbs.get('/api/skills/detail', { query: keysOf(skill) });
    // A missing `detail` fails here with a readable message, before the view is built from it.
    return SkillDetailView.fromJson(mapOrFail(asMap(reply)?.detail, '技能详情响应格式异常'));
  },

  /** Installs a zipped skill; nothing when the server does not describe what it installed. */
  async installSkill(skill: { level: string; agentId?: string; zip: Blob }) {
    const { level, agentId, zip } = skill;
    // Checked before the file is read. Exactly 5,242,880 bytes still pass; one more throws, and
    // nothing is sent.
    if (zip.size > largestPackage) badReply('技能包超过 5 MB，无法安装');
    // Base64 makes 4 characters of 3 bytes, so a full package becomes about 6,990,000. The time to
    // send grows with that: some 699 s on top of the 130 s for connecting and replying.
    const reply = await verbs.post(
      '/api/skills/install',
      { level, agentId: agentId || undefined, zipBase64: await base64Of(zip) },
      { timeout: uploadTimeout },
    );
    const installed = asMap(asMap(reply)?.installed);
    return installed && SkillItemView.fromJson(installed);
  },

  async uninstallSkill(skill: SkillLocator) {
    const reply = await verbs.post('/api/skills/uninstall', keysOf(skill));
    // A reply without a readable flag counts as not done.
    return asBool(asMap(reply)?.uninstalled) ?? false;
  },

  async restoreSkill(skill: SkillLocator) {
    const reply = await verbs.post('/api/skills/restore', keysOf(skill));
    return asBool(asMap(reply)?.restored) ?? false;
  },
});

/**
 * An empty agentId turns into undefined, so it vanishes from a query and from a JSON body alike.
 */
function keysOf({ dirName, level, agentId }: SkillLocator) {
  return { dirName, level, agentId: agentId || undefined };
}

/** The browser encodes beside our code, which a large package would hold up for long. */
function base64Of(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      const url = String(reader.result);
      // The result is a data URL, and its base64 text begins after the first comma.
      resolve(url.slice(url.indexOf(',') + 1));
    };
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
