import { useEffect } from 'react';
import { useValue } from '../../core/use_value';
import {
  changeDraft,
  dropArrived,
  type FormDraft,
  newsBelow,
  noteSent,
} from '../../data/form_drafts';
import type { ConfirmText } from '../overlays/confirm_alert';
import { useOverlays } from '../overlays/kelvo_overlays';

/**
 * What a form shows, and the way to change it: the saved values, and over them what the member has changed. The third
 * is called before each sending: it asks before a change takes the place of what was saved meanwhile, as on the member's
 * other device.
 */
export function useFormDraft<T extends object>(draft: FormDraft<T>, saved: T) {
  const overlays = useOverlays();
  const entered: T = { ...saved, ...useValue(draft) };
  const enter = (changes: Partial<T>) => changeDraft(draft, changes, saved);
  useEffect(() => dropArrived(draft, saved));
  const maySend = async () => {
    const news = newsBelow(draft, saved).map((field) => saved[field]);
    if (news.length > 0 && !(await overlays.confirmDanger(replaceQuestion(news)))) return false;
    noteSent(draft, saved);
    return true;
  };
  return [entered, enter, maySend] as const;
}

/** Asked before what the member has written takes the place of the `news` that others have saved. */
export function replaceQuestion(news: readonly unknown[]): ConfirmText {
  const texts = news.filter((value) => typeof value === 'string' && value !== '');
  const now = texts.length > 0 ? `现在是${texts.map((text) => `「${text}」`).join('、')}，` : '';
  return {
    title: '内容已有更新',
    message: `${now}保存会换成你写的。`,
    confirmLabel: '换成我写的',
  };
}
