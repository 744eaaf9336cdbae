/** Changed records on their way to the screens' store. */
import { debounce } from '../../core/rate-limits';

const WAIT_MS = 500;
const MAX_WAIT_MS = 1000;

interface StoreBatch<Props> {
  readonly add: (id: string, props: Props) => void;
  /** For whoever asks the store, and must not miss what changed right before. */
  readonly flush: () => void;
  /** For a record that was deleted, or went to the screens in a newer form: else the old one would come back there. */
  readonly drop: (id: string) => void;
  /** The same for many. */
  readonly dropWhere: (isGone: (props: Props) => boolean) => void;
}

/**
 * Takes changed records. The first goes to the store at once; those that follow go together, each in its newest form,
 * once a second at most.
 */
export function createStoreBatch<Props>(
  dispatchAll: (changed: Props[]) => void,
): StoreBatch<Props> {
  const changed = new Map<string, Props>();
  function flush() {
    const records = [...changed.values()];
    changed.clear();
    dispatchAll(records);
  }
  const flushSoon = debounce(flush, WAIT_MS, { leading: true, maxWaitMs: MAX_WAIT_MS });
  return {
    add(id, props) {
      changed.set(id, props);
      flushSoon();
    },
    flush,
    drop: id => changed.delete(id),
    dropWhere(isGone) {
      for (const [id, props] of changed) {
        if (isGone(props)) {
          changed.delete(id);
        }
      }
    },
  };
}
