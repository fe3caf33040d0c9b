import { integer, listOf, mapOf, optionalText, type RecordOf, record, text } from '../core/record';
import { ProjectPeopleRef } from './project_people';

/** A question that the coordinator answered in place of a person. */
export const ProjectCoordAnswerItem = record({
  eventId: text(),
  at: integer(),
  /** The agent that asked. */
  askerId: text(),
  taskId: text(),
  taskTitle: text(),
  questionPreview: text(),
  answerPreview: text(),
  coordinatorId: text(),
});
export type ProjectCoordAnswerItem = RecordOf<typeof ProjectCoordAnswerItem>;

export const ProjectCoordAnswerPage = record({
  items: listOf(ProjectCoordAnswerItem),
  nextCursor: optionalText(),
  people: mapOf(ProjectPeopleRef),
});
export type ProjectCoordAnswerPage = RecordOf<typeof ProjectCoordAnswerPage>;

/** Which answers to list. */
export interface ProjectCoordAnswerScope {
  /** Those from this moment on. */
  readonly since?: number;
  /** Only to questions that were meant for the member. */
  readonly forMe?: boolean;
  readonly missionId?: string;
}
