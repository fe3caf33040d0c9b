import { expect, test, vi } from 'vitest';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { ValueNotifier } from '../../../core/notifier';
import { OrgSummaryLite } from '../../../protocol/organisation';
import { ProjectView } from '../../../protocol/project';
import { ProjectForm } from './project_form';
import type { ProjectTexts } from './project_texts';

const old = ProjectView.of({ projectId: 'p', name: '官网' });
const org = (id: string, status?: string) => OrgSummaryLite.of({ id, name: id, status });

function formFor(project?: ProjectView, orgs = async () => [org('gone', 'dissolved'), org('a')]) {
  const repository = {
    createProject: vi.fn(async () => old),
    updateProject: vi.fn(async () => old),
  };
  const close = vi.fn();
  const texts = new ValueNotifier<Partial<ProjectTexts>>(project ? { name: project.name } : {});
  const form = new ProjectForm({ project, texts, repository, loadOrgs: orgs, close });
  return { form, repository, close };
}

test('a new project belongs to the first living organisation, known or not when it is sent', async () => {
  const { form, repository, close } = formFor();
  form.enterName(' 复盘 ');
  form.enterBackground(' 目标 ');
  await form.submit();
  const sent = { name: '复盘', background: '目标', orgId: 'a' };
  expect(repository.createProject).toHaveBeenCalledExactlyOnceWith(sent);
  expect(close).toHaveBeenCalledExactlyOnceWith(old);
});

test('what the member picks holds, however late the organisations come; without them it is personal', async () => {
  const picked = formFor();
  picked.form.pickOrg(undefined);
  picked.form.enterName('复盘');
  await picked.form.submit();
  expect(picked.repository.createProject).toHaveBeenCalledWith({ name: '复盘', background: '' });

  const { form } = formFor(undefined, () => Promise.reject(new Error('offline')));
  await form.loadOrgs();
  expect([form.orgs.value, form.orgId.value]).toEqual([[], undefined]);
});

test('only another name is sent', async () => {
  const { form, repository, close } = formFor(old);
  form.enterName('  ');
  await form.submit();
  expect(form.nameError.value).toBe('请填写项目名称');
  form.enterName(' 官网 ');
  expect(form.nameError.value).toBeUndefined();
  await form.submit();
  expect(close).toHaveBeenCalledExactlyOnceWith();
  expect(repository.updateProject).not.toHaveBeenCalled();
});

test.each<[string, number, string, boolean, number, string]>([
  ['a long name', 400, 'PROJECT_INVALID', true, 129, '项目名称不超过 128 字'],
  [
    'another organisation',
    400,
    'PROJECT_INVALID',
    true,
    3,
    '没能创建项目：归属企业已变化，请重新选择后重试',
  ],
  [
    'no rights any more',
    403,
    'PROJECT_FORBIDDEN',
    false,
    3,
    '你已不能管理这个项目，修改没有保存。可以请项目创建人或企业管理员来改',
  ],
  ['a refusal with a reason', 409, 'OTHER', true, 3, '原因'],
  ['a broken server', 500, 'OTHER', false, 3, '没能保存修改，请检查网络后重试'],
])('%s is told, and the member can go on', async (_, status, code, isNew, length, told) => {
  const { form, repository, close } = formFor(isNew ? undefined : old);
  const refusal = new KelvoApiError({ status, code, error: '原因' });
  repository.createProject.mockRejectedValue(refusal);
  repository.updateProject.mockRejectedValue(refusal);
  form.enterName('名'.repeat(length));
  await form.submit();
  expect(form.nameError.value ?? form.serverError.value).toBe(told);
  expect(form.busy.value).toBe(false);
  expect(close).not.toHaveBeenCalled();
  form.enterName('新名');
  expect(form.serverError.value).toBeUndefined();
});
