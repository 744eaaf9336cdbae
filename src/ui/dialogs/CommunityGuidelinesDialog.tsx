/** What the program is, and how people treat each other in social groups. */
import { requestSync, send } from '../../shell/page/connection';
import type { Closable } from '../../state/modals';
import { WebLink } from '../kit/WebLink';
import { Article } from './Article';

const guidelinesMarketingContact = 'partners@mivra.example';
const guidelinesInvestmentContact = 'invest@mivra.example';

export function CommunityGuidelinesDialog({ onClose }: Closable) {
  const { website: guidelinesWebsiteAddress } = requestSync('getNetwork').links;
  return (
    <Article title="Community Guidelines" onClose={onClose}>
      <p>{i18n('guidelinesAbout')}</p>
      <p>{i18n('guidelinesNetwork')}</p>
      {guidelinesWebsiteAddress && (
        <p>
          To know more, visit:{' '}
          <WebLink onOpen={() => send('openExternal', guidelinesWebsiteAddress)}>
            {guidelinesWebsiteAddress}
          </WebLink>
        </p>
      )}
      <p>
        {i18n('guidelinesMarketing')} <b>{guidelinesMarketingContact}</b>
      </p>
      <p>
        {i18n('guidelinesInvestments')} <b>{guidelinesInvestmentContact}</b>
      </p>
      <h4>{i18n('guidelinesRules')}</h4>
      <ul>
        <li>{i18n('guidelinesRuleCivil')}</li>
        <li>{i18n('guidelinesRulePromotion')}</li>
        <li>{i18n('guidelinesRuleSpam')}</li>
        <li>{i18n('guidelinesRuleAdults')}</li>
        <li>{i18n('guidelinesRuleScammers')}</li>
      </ul>
    </Article>
  );
}
