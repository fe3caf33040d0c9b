/*
 * Turns calls about the member's own account into REST requests and their loosely typed replies
 * into checked values. `accountApi` closes over one `RestVerbs` and holds no other state, so its
 * methods can be called in any order. Replies whose main part is missing fail with a message for
 * the member, while lesser fields fall back to undefined or a default. `uploadFile`,
 * `updateProfile` and `pageDevices` are inner functions because other methods here build on them.
 */
import { asFileName } from '../../core/file_name';
import { asBool, asInt, asMap, asText } from '../../core/wire_json';
import { DeviceView } from '../../protocol/device';
import { MeBadges, MyAutoCompactView, promoBackfillFromJson } from '../../protocol/my_settings';
import { MyNotifyPrefsView, notifyPrefsPeerFromJson } from '../../protocol/notify_prefs';
import { readPage } from '../../protocol/page';
import { ProjectRunningView } from '../../protocol/project';
import { UserCard } from '../../protocol/user_card';
import { UserDetailResult } from '../../protocol/user_detail';
import { path } from './path';
import { badReply, mapOrFail, type RestVerbs, textOrFail, uploadTimeout } from './rest_verbs';

export interface LoginResult {
  readonly token: string;
  readonly user: UserCard;
}

export interface UploadResult {
  readonly url: string;
  readonly name: string;
  readonly size: number | undefined;
  readonly mime: string | undefined;
  /** Width and height of a picture. */
  readonly w: number | undefined;
  readonly h: number | undefined;
}

/** The member's own account: sign-in, profile, preferences and devices. */
export const accountApi = (verbs: RestVerbs) => {
  async function uploadFile(upload: {
    file: Blob;
    name: string;
    userId: string;
  }): Promise<UploadResult> {
    const form = new FormData();
    form.append('userId', upload.userId);
    form.append('file', upload.file, upload.name);
    const reply = asMap(await verbs.post('/api/upload', form, { timeout: uploadTimeout }));
    // The url is the one field that must be there. The name falls back to the one sent, and size,
    // type and dimensions stay undefined when the reply lacks them.
    return {
      url: textOrFail(reply?.url, '上传响应格式异常'),
      name: asFileName(reply?.name) ?? upload.name,
      size: asInt(reply?.size),
      mime: asText(reply?.mime),
      w: asInt(reply?.w),
      h: asInt(reply?.h),
    };
  }

  async function updateProfile(
    userId: string,
    changes: { name?: string; avatar?: string; signature?: string },
  ): Promise<UserDetailResult> {
    const { name, avatar, signature } = changes;
    // `path` escapes the id, so `a/1` goes out as `a%2F1` and cannot add a path segment. A change
    // that was left out is undefined here, whereas an empty string is passed on as a value.
    const reply = await verbs.patch(path`/api/users/${userId}`, { name, avatar, signature });
    const user = mapOrFail(asMap(reply)?.user, '资料响应格式异常');
    return UserDetailResult.of({
      user: UserCard.fromJson(user),
      signature: asText(user.signature),
    });
  }

  async function pageDevices(page: { cursor?: string; limit?: number } = {}) {
    const { cursor, limit } = page;
    const reply = await verbs.get('/api/devices', { query: { view: 'page', cursor, limit } });
    return readPage(reply, 'devices', DeviceView);
  }

  return {
    uploadFile,
    updateProfile,
    pageDevices,

    async login(account: string, password: string) {
      const reply = await verbs.post('/api/auth/login', { account, password });
      return readLogin(reply, '登录响应格式异常');
    },

    async register(member: {
      name: string;
      account: string;
      password: string;
      promoCode?: string;
    }) {
      const { name, account, password, promoCode } = member;
      // An empty promo code is turned into undefined, so leaving the field blank equals not giving
      // one.
      const reply = await verbs.post('/api/auth/register', {
        name,
        account,
        password,
        promoCode: promoCode || undefined,
      });
      return readLogin(reply, '注册响应格式异常');
    },

    /** The server's word for the code's state; empty when it gave none. */
    async checkPromoCode(code: string) {
      const reply = await verbs.post('/api/auth/promo-code/check', { code });
      return asText(asMap(reply)?.status) ?? '';
    },

    async fetchGiftUnits() {
      // A missing number reads as 0, so callers cannot tell an account without gift units from a
      // reply that lacks them.
      return asInt(asMap(await verbs.get('/api/credits/account'))?.giftUnits) ?? 0;
    },

    /** Also ends the pushes to the device that `registrationId` names. */
    async logout(registrationId?: string) {
      await verbs.post('/api/auth/logout', { registrationId: registrationId || undefined });
    },

    /** Whether the password is now the new one. */
    async changePassword(oldPassword: string, newPassword: string) {
      const reply = await verbs.post('/api/auth/change-password', { oldPassword, newPassword });
      // A reply without a readable `changed` counts as not changed; a call that fails rejects
      // instead of giving false.
      return asBool(asMap(reply)?.changed) ?? false;
    },

    async registerPushDevice(registrationId: string, platform: string) {
      await verbs.post('/api/push/devices', { registrationId, platform });
    },

    async postPageTiming(batch: {
      platform: string;
      appVersion: string;
      samples: readonly { page: string; ms: number }[];
    }) {
      const { platform, appVersion, samples } = batch;
      // Each sample is rebuilt from `page` and `ms`, so other properties on the caller's objects
      // stay out of the request.
      await verbs.report('/api/client-metrics/page-timing', {
        platform,
        appVersion,
        samples: samples.map(({ page, ms }) => ({ page, ms })),
      });
    },

    async fetchMeBadges() {
      return MeBadges.fromJson(await verbs.get('/api/me/badges'));
    },

    /** For the projects tab. */
    async fetchProjectsRunningView() {
      return ProjectRunningView.fromJson(await verbs.get('/api/projects/running'));
    },

    async getMyNotifyPrefs() {
      return MyNotifyPrefsView.fromJson(await verbs.get('/api/me/notify-prefs'));
    },

    async updateMyNotifyHideDetail(hideDetail: boolean) {
      return MyNotifyPrefsView.fromJson(await verbs.patch('/api/me/notify-prefs', { hideDetail }));
    },

    async putNotifyHidePeer(peerId: string, hidden: boolean) {
      const reply = await verbs.put(path`/api/me/notify-prefs/peers/${peerId}`, { hidden });
      // A reply that cannot be read as a peer setting fails, so callers get no undefined to
      // handle.
      return notifyPrefsPeerFromJson(reply) ?? badReply('设置响应格式异常');
    },

    async getMyAutoCompact(page: { cursor?: string; limit?: number } = {}) {
      const { cursor, limit } = page;
      const query = { view: 'page', cursor, limit };
      return MyAutoCompactView.fromJson(await verbs.get('/api/me/auto-compact', { query }));
    },

    async updateMyAutoCompact(defaultPct: number) {
      // Asks for the page view that `getMyAutoCompact` also reads, cut to one entry. The result is
      // good for the new default, not as a replacement for a loaded list.
      const reply = await verbs.patch('/api/me/auto-compact?view=page&limit=1', { defaultPct });
      return MyAutoCompactView.fromJson(reply);
    },

    /** The agent follows the default percentage again. */
    async resetAgentAutoCompact(agentId: string) {
      // Null has to be sent explicitly: an undefined field would vanish from the JSON and leave
      // the agent's own percentage in place.
      await verbs.patch(path`/api/agents/${agentId}`, { autoCompactPct: null });
    },

    async getPromoBackfill() {
      return promoBackfillFromJson(await verbs.get('/api/me/promo-backfill'));
    },

    async bindPromoBackfill(code: string) {
      return promoBackfillFromJson(await verbs.post('/api/me/promo-backfill', { code }));
    },

    async fetchUserDetail(userId: string, { orgLine = false } = {}) {
      // The flag is sent as `1` or left out; false is not sent as a value of its own.
      const reply = await verbs.get(path`/api/users/${userId}`, {
        query: { orgLine: orgLine ? '1' : undefined },
      });
      return UserDetailResult.fromJson(mapOrFail(reply, '资料响应格式异常'));
    },

    async uploadAvatar(picture: Blob, userId: string) {
      // This sets the type label and does not convert the bytes, so the caller must hand over a
      // picture that is already PNG.
      const file = new Blob([picture], { type: 'image/png' });
      // The upload comes first because the profile needs its url. If the second request fails, the
      // picture is on the server but this call has not set it as avatar.
      const { url } = await uploadFile({ file, name: 'avatar.png', userId });
      return updateProfile(userId, { avatar: url });
    },

    /** The first 200 devices. */
    async listDevices() {
      // The cursor is dropped here; use `pageDevices` to read on.
      return (await pageDevices({ limit: 200 })).items;
    },

    async deleteDevice(deviceId: string) {
      await verbs.delete(path`/api/devices/${deviceId}`);
    },

    async renameDevice(deviceId: string, deviceName: string) {
      return DeviceView.fromJson(await verbs.patch(path`/api/devices/${deviceId}`, { deviceName }));
    },
  };
};

/**
 * Shared by login and registration. Both token and user must be present, and either one missing
 * fails with the caller's message.
 */
function readLogin(reply: unknown, failure: string): LoginResult {
  const json = asMap(reply);
  return {
    token: textOrFail(json?.token, failure),
    user: UserCard.fromJson(mapOrFail(json?.user, failure)),
  };
}
