import { useRef } from 'react';
import { useIsShown } from '../../../../core/use_is_shown';
import { useProvider } from '../../../../core/use_provider';
import { EditedText } from '../../../../data/edited_text';
import { keptEdits } from '../../../../data/kept_edits';
import * as MotionRoutes from '../../../../motion/pages/motion_routes';
import { usePageStack } from '../../../../motion/pages/page_context';
import type { ProjectTextEdit } from '../../../../widgets/forms/project_text_edit';
import { ProjectTextEditPage } from './project_text_edit_page';

/**
 * Opens a text of a project for editing, with what the member wrote into it and did not save; true once it is saved.
 *
 *     const editText = useTextEditor();
 *     const isSaved = await editText({ id: `${projectId}.background`, title: '项目背景', … });
 */
export function useTextEditor(): (edit: ProjectTextEdit) => Promise<boolean> {
  const stack = usePageStack();
  const edits = useProvider(keptEdits);
  const isShown = useIsShown();
  const isOpening = useRef(false);
  return async (edit) => {
    if (isOpening.current) return false;
    isOpening.current = true;
    const text = new EditedText(edit.id, edit.initial, edits);
    await text.resume();
    isOpening.current = false;
    if (!isShown()) return false;
    const page = () => <ProjectTextEditPage edit={edit} text={text} />;
    return (await stack.push(MotionRoutes.push<boolean>(page))) ?? false;
  };
}
