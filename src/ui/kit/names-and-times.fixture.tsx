import { type Fixtures, row } from '../../../tests/fixtures/fixtures';
import { ContactName } from './ContactName';
import { Timestamp } from './Timestamp';
import { TypingAnimation } from './TypingAnimation';

export default {
  'times, typing and names': () => (
    <div style={row}>
      {[1, 60, 300, 3600, 86_400, 400_000, 40_000_000].map(seconds => (
        <Timestamp key={seconds} timestamp={Date.now() - seconds * 1000} relativeFromNow />
      ))}
      <Timestamp timestamp={1_700_000_000_000} />
      <TypingAnimation />
      <ContactName pubkey={`c7${'1'.repeat(64)}`} />
      <ContactName pubkey="(...111111)" profileName="Maren" shouldShowPubkey />
    </div>
  ),
} satisfies Fixtures;
