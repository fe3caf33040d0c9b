import { useState } from 'react';
import { KelvoListTail } from '../../../../widgets/rows/list_tail';
import type { TaskPartProps } from '../task_part';

/** In the place of events that could not be loaded with their task. */
export function EventsMissing({ controller }: TaskPartProps) {
  const [isLoading, setIsLoading] = useState(false);
  const load = async () => {
    setIsLoading(true);
    await controller.refresh();
    setIsLoading(false);
  };
  return <KelvoListTail failed={!isLoading} onRetry={() => void load()} />;
}
