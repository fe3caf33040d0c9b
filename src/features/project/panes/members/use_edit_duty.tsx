/*
 * Opens the text editor on one member's duty and saves the result to the project. The hook returns
 * a function that describes the job to the editor: the starting text, how to follow changes from
 * the member list, and how to save.
 */
import type { ProjectMemberView } from '../../../../protocol/project';
import { type Person, PersonAvatar } from '../../../../widgets/chat_row/person_avatar';
import { useReports } from '../../../../widgets/overlays/use_reports';
import type { ProjectDetailController } from '../../detail/project_detail_controller';
import { useTextEditor } from '../documents/use_text_editor';
import styles from './duty_head.module.css';

const longestDuty = 500;

/** Opens what somebody does in the project, to be changed. */
export function useEditDuty({ projectId, repository, members }: ProjectDetailController) {
  const editText = useTextEditor();
  const reports = useReports();
  // A missing duty starts as empty text. The id joins project and member, which keeps the duties
  // of two members apart.
  return ({ memberId, duty = '' }: ProjectMemberView, person: Person) =>
    editText({
      id: `${projectId}.duty.${memberId}`,
      title: '职责',
      initial: duty,
      // Looks the member up afresh at each notice from the list. One who is no longer among the
      // items is skipped, not passed on as an empty duty.
      follow: (onSaved) =>
        members.listen(() => {
          const member = members.items.find((one) => one.memberId === memberId);
          if (member) onSaved(member.duty ?? '');
        }),
      hint: '描述 TA 在这个项目里负责哪些模块和事。职责会注入所有项目相关会话，让每个人和数字同事都知道找谁。',
      maxLength: longestDuty,
      clearLabel: '清空职责',
      header: <DutyHead person={person} />,
      // A failed put rejects before the report, so success is announced only after the server call
      // has resolved. Empty text is stored too and reported as cleared.
      save: async (text) => {
        await repository.putProjectMemberDuty(projectId, memberId, text);
        reports.done(text ? '已保存职责' : '已清空职责');
      },
      failText: '没能保存职责，请检查网络后重试',
    });
}

function DutyHead({ person }: { person: Person }) {
  return (
    <div className={styles.head} data-testid="pj-mb-duty-head">
      <PersonAvatar person={person} size={40} />
      <div className={styles.texts}>
        <div className={styles.name}>{person.name}</div>
        <div className={styles.what}>职责</div>
      </div>
    </div>
  );
}
