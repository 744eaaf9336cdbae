/** What the program is, and how people treat each other in social groups. */
import { requestSync } from '../../shell/page/connection';
import type { Closable } from '../../state/modals';
import { Article } from './Article';

const guidelinesMarketingContact = 'partners@mivra.example';
const guidelinesInvestmentContact = 'invest@mivra.example';

export function CommunityGuidelinesDialog({ onClose }: Closable) {
  const { website: guidelinesWebsiteAddress } = requestSync('getNetwork').links;
  return (
    <Article title="Community Guidelines" onClose={onClose}>
      <p>
        Mivra is a decentralized messenger. Your conversations and your data stay with you, and no
        personal information is collected.
      </p>
      <p>You can send and receive payments in ZQV from within a chat.</p>
      <p>
        The nodes of the Torvia network carry your messages. The same people also make VYN, the name
        service of that network.
      </p>
      {guidelinesWebsiteAddress && (
        <p>
          To know more, visit:{' '}
          <a href={guidelinesWebsiteAddress} target="_blank" rel="noreferrer">
            {guidelinesWebsiteAddress}
          </a>
        </p>
      )}
      <p>
        For collaboration and marketing proposals: <b>{guidelinesMarketingContact}</b>
      </p>
      <p>
        For investments: <b>{guidelinesInvestmentContact}</b>
      </p>
      <h4>Rules</h4>
      <ul>
        <li>Be civil. Opinions and criticism are welcome, harassment is not.</li>
        <li>Do not promote other tokens or projects.</li>
        <li>Spammers are banned.</li>
        <li>No adult content, and no profane language.</li>
        <li>Beware of scammers: an admin never writes to you first.</li>
      </ul>
    </Article>
  );
}
