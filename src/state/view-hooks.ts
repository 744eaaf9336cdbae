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
export const useHasFocus = (): boolean =>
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

/** Lets the three dots at the end of a text come one by one, each second one. */
export function useDotByDot(text: string): string {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setCount(current => (current + 1) % 4), 1000);
    return () => clearInterval(timer);
  }, []);
  return text.endsWith('...') ? text.slice(0, text.length - 3 + count) : text;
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
