/** Says what the name service is for. */
import type { Closable } from '../../state/modals';
import { Article } from './Article';

export const AboutVynDialog = ({ onClose }: Closable) => (
  <Article title="About VYN" onClose={onClose}>
    <h4>Your decentralized identity</h4>
    <p>
      VYN gives you one unique name that is easy to remember. It stands for all your identities on
      the Torvia network.
    </p>
    <h4>Key Benefits:</h4>
    <ul>
      <li>One name for your Mivra ID, your wallet address and your other Torvia identities.</li>
      <li>Write to people and pay them by their name, not by a long string of characters.</li>
      <li>
        A verification badge beside your picture, once you have linked your Mivra ID to your name
        and verified it.
      </li>
    </ul>
    <p>
      <b>1 year: 12 ZQV, 2 years: 22 ZQV, 5 years: 50 ZQV, 10 years: 90 ZQV</b>
    </p>
    <p>
      Names are kept by the nodes of the network, encrypted: only who knows a name can read what it
      stands for. No company can take it from you.
    </p>
    <p>Get your VYN, and be found by a name that is yours alone.</p>
  </Article>
);
