/** For a dialog whose answer takes its time: Enter gives it, too, and the dialog closes once it has succeeded. */
import { useState } from 'react';
import { useEnter } from '../kit/use-enter';

export function useSlowAnswer(answer: () => Promise<boolean>, close: () => void) {
  const [isBusy, setIsBusy] = useState(false);

  async function confirm() {
    if (isBusy) {
      return;
    }
    setIsBusy(true);
    if (await answer()) {
      close();
    }
    setIsBusy(false);
  }
  useEnter(confirm);
  return { isBusy, confirm };
}
