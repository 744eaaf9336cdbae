import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { StagedLinkPreview } from './StagedLinkPreview';

const picture = new Blob(
  [
    '<svg xmlns="http://www.w3.org/2000/svg" width="72" height="72"><path d="M0 0h72v72H0z" fill="#58a"/></svg>',
  ],
  { type: 'image/svg+xml' },
);
const url = 'https://harbour.example/moss';
const title =
  'The moss path: from the north pier to the old lighthouse, in an hour and a half, and back by boat';

const show =
  (props: Partial<Parameters<typeof StagedLinkPreview>[0]>): Fixtures[string] =>
  () => (
    <div style={{ background: 'var(--color-composeMsgInput)', width: 500 }}>
      <StagedLinkPreview url={url} isLoaded onClose={() => {}} {...props} />
    </div>
  );

export default {
  loading: show({ isLoaded: false }),
  'with a picture': show({ title, image: picture }),
  'without a picture': show({ title: 'The moss path' }),
} satisfies Fixtures;
