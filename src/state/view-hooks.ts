/** Small behaviours that many components share. */
import {
  type DragEvent,
  type RefObject,
  useCallback,
  useEffect,
  useState,
  useSyncExternalStore,
} from 'react';

function subscribeToNetwork(listener: () => void): () => void {
  addEventListener('online', listener);
  addEventListener('offline', listener);
  return () => {
    removeEventListener('online', listener);
    removeEventListener('offline', listener);
  };
}

/** Whether the machine has a connection. */
export const useNetworkStatus = (): boolean =>
  useSyncExternalStore(subscribeToNetwork, () => navigator.onLine);

function subscribeToFocus(listener: () => void): () => void {
  addEventListener('focus', listener);
  addEventListener('blur', listener);
  return () => {
    removeEventListener('focus', listener);
    removeEventListener('blur', listener);
  };
}

/** Whether the user is in this window. */
export const useAppIsFocused = (): boolean =>
  useSyncExternalStore(subscribeToFocus, () => document.hasFocus());

function preventDrag(event: Pick<DragEvent, 'preventDefault'>): false {
  event.preventDefault();
  return false;
}

/** For the drag-start of pictures. */
export const useDisableDrag = () => preventDrag;

/** Focuses the element once, when the component first shows. */
export function useFocusMount(element: RefObject<HTMLElement | null>, isEditable: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a later change must not steal the focus
  useEffect(() => {
    if (isEditable) {
      element.current?.focus();
    }
  }, []);
}

/** Counts from 0 to `loopBackAt`, one step each `delay` milliseconds, and begins again. */
function useModulo(loopBackAt: number, delay: number): { count: number } {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const timer = setInterval(
      () => setCount(current => (current >= loopBackAt ? 0 : current + 1)),
      delay,
    );
    return () => clearInterval(timer);
  }, [loopBackAt, delay]);
  return { count };
}

/** Lets the three dots at the end of a text come one by one. */
export function useModuloWithTripleDots(text: string, loopBackAt: number, delay: number): string {
  const { count } = useModulo(loopBackAt, delay);
  return text.endsWith('...') ? text.slice(0, text.length - (loopBackAt - count)) : text;
}

/** A list without repeats. */
export function useSet(initialValues: readonly string[] = []) {
  const [uniqueValues, setValues] = useState<readonly string[]>(() => [...new Set(initialValues)]);
  return {
    uniqueValues,
    addTo: useCallback(
      (value: string) =>
        setValues(values => (values.includes(value) ? values : [...values, value])),
      [],
    ),
    removeFrom: useCallback(
      (value: string) =>
        setValues(values =>
          values.includes(value) ? values.filter(other => other !== value) : values,
        ),
      [],
    ),
    empty: useCallback(() => setValues(values => (values.length > 0 ? [] : values)), []),
  };
}
