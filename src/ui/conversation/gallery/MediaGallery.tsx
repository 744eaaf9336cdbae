/** What was shared in a conversation. In full it has a page for documents, too. */
import { useState } from 'react';
import { styled } from 'styled-components';
import type { SharedFiles } from '../../../messaging/conversations/shared-files';
import type { MediaItem } from '../../../state/conversations';
import { DocumentListItem } from './DocumentListItem';
import { InBatches } from './InBatches';
import { MediaGridItem } from './MediaGridItem';

const TABS = ['media', 'documents'] as const;

interface Props extends SharedFiles {
  readonly fullView?: boolean;
}

export function MediaGallery({ media, documents, fullView }: Props) {
  const [selected, setSelected] = useState<(typeof TABS)[number]>('media');
  return (
    <>
      {fullView && (
        <Tabs role="tablist">
          {TABS.map(tab => (
            <button
              key={tab}
              type="button"
              role="tab"
              aria-selected={tab === selected}
              onClick={() => setSelected(tab)}
            >
              {i18n(tab)}
            </button>
          ))}
        </Tabs>
      )}
      {selected === 'media' ? <MediaGrid items={media} /> : <DocumentList items={documents} />}
    </>
  );
}

const keyOf = ({ messageId, index }: MediaItem) => `${messageId}-${index}`;

function MediaGrid({ items }: { readonly items: MediaItem[] }) {
  if (items.length === 0) {
    return <EmptyState>{i18n('mediaEmptyState')}</EmptyState>;
  }
  return (
    <Grid>
      <div>
        <InBatches items={items}>
          {item => <MediaGridItem key={keyOf(item)} mediaItem={item} mediaItems={items} />}
        </InBatches>
      </div>
    </Grid>
  );
}

function DocumentList({ items }: { readonly items: readonly MediaItem[] }) {
  if (items.length === 0) {
    return <EmptyState>{i18n('documentsEmptyState')}</EmptyState>;
  }
  return (
    <div>
      <InBatches items={items}>
        {item => <DocumentListItem key={keyOf(item)} mediaItem={item} />}
      </InBatches>
    </div>
  );
}

const Tabs = styled.div`
  background: var(--color-input-background);
  border-radius: 16px;
  display: flex;
  gap: 4px;
  padding: 4px;

  > button {
    background: none;
    border: 0;
    border-radius: 12px;
    color: var(--color-text-subtle);
    cursor: pointer;
    flex: 1;
    font-size: 14px;
    height: 40px;
    transition: background-color var(--default-duration);

    &[aria-selected='true'] {
      background: var(--color-conversation-item-selected);
      color: var(--color-text);
    }
  }
`;

/** Three in a row, as wide as there is room. */
const Grid = styled.div`
  container-type: inline-size;

  > div {
    --tile-unit: calc((100cqw - 30px) / 3);
    display: flex;
    flex-wrap: wrap;
    gap: 15px;
  }
`;

const EmptyState = styled.div`
  align-items: center;
  color: var(--color-text-subtle);
  display: flex;
  flex-direction: column;
  gap: 10px;
  margin: auto;
  padding: 10px 0 20px;

  &::before {
    background: var(--image-NoMedia) center / contain no-repeat;
    content: '';
    height: 129px;
    width: 159px;
  }
`;
