import type { Fixtures } from '../../../../tests/fixtures/fixtures';
import { MessageBody } from './MessageBody';
import { MessageBodyHighlight } from './MessageBodyHighlight';

const FENCE = '```';
const TEXT = `Plain, *bold*, _italic_, ~struck~ and \`code\`
- one thing
- another
2026. numbered
> quoted
See https://example.com/a?b=c
${FENCE}
const answer = 42;
${FENCE}`;

export default {
  'all markup': () => (
    <div style={{ padding: 14, width: 400 }}>
      <MessageBody text={TEXT} />
    </div>
  ),
  'emoji alone': () => <MessageBody text="🐳🌊" />,
  'a preview in a list': () => (
    <MessageBody text={TEXT} isConvoListItem disableLinks disableJumbomoji />
  ),
  'a found message': () => (
    <MessageBodyHighlight
      text="...under the <<left>>blue<<right>> pot, **not** the red one"
      isGroup={false}
    />
  ),
} satisfies Fixtures;
