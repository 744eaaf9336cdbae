/** Steps through values, for displays of progress that is unknown. */
import { type ReactNode, useEffect, useState } from 'react';

interface Props<Value> {
  readonly values: readonly Value[];
  /** In milliseconds. */
  readonly interval?: number;
  readonly children: (value: Value | undefined) => ReactNode;
}

export function ChangingProgressProvider<Value>({
  values,
  interval = 1000,
  children,
}: Props<Value>) {
  const [position, setPosition] = useState(0);
  useEffect(() => {
    const timer = setInterval(
      () => setPosition(current => (current + 1) % Math.max(values.length, 1)),
      interval,
    );
    return () => clearInterval(timer);
  }, [values, interval]);

  return children(values[position % values.length]);
}
