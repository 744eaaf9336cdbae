/** What a start leaves for later, in steps of a few milliseconds, so that no job waits long for one. */
import { getConversationCount } from './conversations';
import { finishDeletions } from './deletions';
import { stepsToOrder } from './message-order';
import { getMessageCount } from './messages';
import { assertGlobalInstance, type Connection } from './open-instance';
import { cleanUpOldOpengroups, cleanUpUnusedNodeForKeyEntries } from './pruning';

/** Below this, compaction would cost more than it gives back. */
const FREE_PART_WORTH_COMPACTING = 0.1;
/** Pages that a step of the compaction gives back. */
const PAGES_A_STEP = 50;
/** What `auto_vacuum` says of a file that can be compacted in steps. */
const INCREMENTAL = 2;

/** The first step must come before any window reads the conversations. */
export function* keepHouse(): Generator<void> {
  finishDeletions();
  const pruning = cleanUpOldOpengroups();
  pruning.next();
  yield;
  yield* stepsToOrder();
  console.log('total message count before cleaning: ', getMessageCount());
  console.log('total conversation count before cleaning: ', getConversationCount());
  yield* pruning;
  cleanUpUnusedNodeForKeyEntries();
  yield;
  console.log('total message count after cleaning: ', getMessageCount());
  console.log('total conversation count after cleaning: ', getConversationCount());
  yield* compact(assertGlobalInstance());
}

function* compact(connection: Connection): Generator<void> {
  const read = (pragma: string) => Number(connection.pragma(pragma, { simple: true }));
  if (read('freelist_count') < read('page_count') * FREE_PART_WORTH_COMPACTING) {
    return;
  }
  const start = Date.now();
  console.log('Vacuuming DB. This might take a while.');
  if (read('auto_vacuum') === INCREMENTAL) {
    while (read('freelist_count') > 0) {
      connection.pragma(`incremental_vacuum(${PAGES_A_STEP})`);
      yield;
    }
  } else {
    // A file of an earlier version, which this brings to the one above. Rows keep their numbers, which the search index
    // and the message order go by, since every table with such rows has an index.
    connection.exec('PRAGMA auto_vacuum = INCREMENTAL; VACUUM');
  }
  connection.pragma('wal_checkpoint(TRUNCATE)');
  console.log(`Vacuuming DB Finished in ${Date.now() - start}ms.`);
}
