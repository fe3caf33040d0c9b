/*
 * Shows a task's artifacts only when it is done and has some; otherwise `TaskPlace` gets
 * undefined. The whole list is passed on, so its length is the total.
 */
import { useValue } from '../../../../core/use_value';
import type { TaskPartProps } from '../task_part';
import { TaskPlace } from '../task_place';
import { ProjectArtifactSection } from './project_artifact_section';

/** What was delivered. */
export function TaskArtifactSection({ controller }: TaskPartProps) {
  const { status, artifacts = [] } = useValue(controller.snapshot)?.task ?? {};
  return (
    <TaskPlace shows={status === 'done' && artifacts.length > 0 ? artifacts : undefined}>
      {(shown) => <ProjectArtifactSection artifacts={shown} total={shown.length} />}
    </TaskPlace>
  );
}
