/** Says what the name service is for. */
import type { Closable } from '../../state/modals';
import { Article } from './Article';

/**
 * `bdi` keeps the untranslated English lines in their own reading direction when the language
 * around them runs from right to left. The prices are plain text, so a change of price has to be
 * made here by hand.
 */
export const AboutVynDialog = ({ onClose }: Closable) => (
  <Article title="About VYN" onClose={onClose}>
    <h4>{i18n('aboutVynIdentity')}</h4>
    <p>{i18n('aboutVynIdentityText')}</p>
    <h4>
      <bdi>Key Benefits:</bdi>
    </h4>
    <ul>
      <li>{i18n('aboutVynBenefitName')}</li>
      <li>{i18n('aboutVynBenefitWriting')}</li>
      <li>{i18n('aboutVynBenefitBadge')}</li>
    </ul>
    <p>
      <b>
        <bdi>1 year: 12 ZQV, 2 years: 22 ZQV, 5 years: 50 ZQV, 10 years: 90 ZQV</bdi>
      </b>
    </p>
    <p>{i18n('aboutVynPrivacy')}</p>
    <p>{i18n('aboutVynInvitation')}</p>
  </Article>
);
