/**
 * The conversations of the attachment downloads that wait, kept in memory beside the file. There a download names only its
 * message, and the latest ones may all belong to one conversation that holds thousands.
 */
import type { AttachmentDownloadJob, WaitingDownload } from '../../data/records';
import { LONGEST_WAIT_MS } from './attachment-downloads';
import { assertGlobalInstance, type Connection, prepare } from './open-instance';
import { readRecord } from './stored-records';

const add = (job: string) => `
  INSERT INTO waiting_downloads (job, conversation, sender, timestamp)
    SELECT download.rowid, COALESCE(conversationId, ''), COALESCE(source, ''), timestamp
    FROM attachment_downloads AS download
      LEFT JOIN messages
        ON messages.id = IIF(json_valid(download.json), json_extract(download.json, '$.messageId'), '')
    WHERE download.rowid = ${job} AND pending = 0 AND json_valid(download.json);`;

const remove = 'DELETE FROM waiting_downloads WHERE job = old.rowid;';

const CREATE = `
  CREATE TEMP TABLE waiting_downloads (
    job INTEGER PRIMARY KEY,
    conversation TEXT NOT NULL,
    sender TEXT NOT NULL,
    timestamp INTEGER
  );
  CREATE INDEX temp.waiting_downloads_latest ON waiting_downloads (conversation, timestamp, sender);

  CREATE TEMP TRIGGER waiting_downloads_on_insert AFTER INSERT ON main.attachment_downloads BEGIN
    ${add('new.rowid')}
  END;
  CREATE TEMP TRIGGER waiting_downloads_on_update AFTER UPDATE ON main.attachment_downloads BEGIN
    ${remove} ${add('new.rowid')}
  END;
  CREATE TEMP TRIGGER waiting_downloads_on_delete AFTER DELETE ON main.attachment_downloads BEGIN
    ${remove}
  END;
  ${add('download.rowid')}`;

const ready = new WeakSet<Connection>();

/** Takes no longer when one of them has thousands. */
export function getNextDownloadOfEachConversation(
  running: readonly string[],
  waitingWriters: readonly string[],
): WaitingDownload[] {
  const connection = assertGlobalInstance();
  if (!ready.has(connection)) {
    connection.transaction(() => connection.exec(CREATE))();
    ready.add(connection);
  }
  const now = Date.now();
  return prepare<Omit<WaitingDownload, 'job'> & { json: string }>(
    `WITH RECURSIVE waiting (id) AS (
      SELECT MIN(conversation) FROM waiting_downloads
      UNION ALL
      SELECT (SELECT MIN(conversation) FROM waiting_downloads WHERE conversation > id)
        FROM waiting WHERE id IS NOT NULL
    )
    SELECT conversation AS conversationId, sender, json
      FROM waiting
        CROSS JOIN waiting_downloads AS latest ON job = (
          SELECT job FROM waiting_downloads
            WHERE conversation = waiting.id
              AND (timestamp < ? OR timestamp > ?)
              AND waiting.id || ' ' || sender NOT IN (SELECT value FROM json_each(?))
              AND job NOT IN (
                SELECT rowid FROM attachment_downloads WHERE id IN (SELECT value FROM json_each(?))
              )
            ORDER BY timestamp DESC LIMIT 1
        )
        CROSS JOIN attachment_downloads AS download ON download.rowid = job
      ORDER BY latest.timestamp DESC`,
  )
    .all(now, now + LONGEST_WAIT_MS, JSON.stringify(waitingWriters), JSON.stringify(running))
    .flatMap(({ json, ...origin }) => {
      const job = readRecord<AttachmentDownloadJob>(json);
      return job ? [{ ...origin, job }] : [];
    });
}
