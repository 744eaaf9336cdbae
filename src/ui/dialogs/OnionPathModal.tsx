/** Over which nodes our traffic leaves now, and in which countries they stand. */
import { useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { findCountry } from '../../core/countries';
import type { Closable } from '../../state/modals';
import { getFirstOnionPath, getIsOnline } from '../../state/network-status';
import { MivraIcon } from '../icons';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { MivraSpinner } from '../kit/Spinner';

export const OnionPathModal = ({ onClose }: Closable) => (
  <MivraWrapperModal
    title={i18n('hops')}
    onClose={onClose}
    okButton={{ text: i18n('close'), onClickOkHandler: onClose }}
  >
    <OnionPathView />
  </MivraWrapperModal>
);

export function OnionPathView() {
  const isOnline = useSelector(getIsOnline);
  const path = useSelector(getFirstOnionPath);
  if (!isOnline || path.length === 0) {
    return (
      <Waiting>
        <MivraSpinner loading />
      </Waiting>
    );
  }
  const nodes = path.map(({ ip }, index) => ({
    name: index === 0 ? 'Entry Node' : 'Master Node',
    ip,
  }));
  const hops = [{ name: i18n('device') }, ...nodes, { name: i18n('destination') }];
  return (
    <Card>
      <p>{i18n('onionPathIndicatorDescription')}</p>
      <ol>
        {hops.map((hop, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a hop is its place on the way
          <Hop key={index}>
            <Light>
              <MivraIcon
                iconType="circle"
                iconSize="small"
                iconColor="#108d32"
                glowDuration={hops.length}
                glowStartDelay={index}
              />
            </Light>
            <b>{hop.name}</b>
            {'ip' in hop && <Place ip={hop.ip} />}
          </Hop>
        ))}
      </ol>
    </Card>
  );
}

function Place({ ip }: { readonly ip: string }) {
  const [country, setCountry] = useState<string>();
  useEffect(() => {
    let isCurrent = true;
    findCountry(ip, i18n.getLocale()).then(found => isCurrent && setCountry(found));
    return () => {
      isCurrent = false;
    };
  }, [ip]);
  return (
    <small>
      {country ?? i18n('unknownCountry')} <code>({ip})</code>
    </small>
  );
}

const Waiting = styled.div`
  display: flex;
  min-height: 50cqh;
`;

const Card = styled.div`
  background: var(--color-hop-bg);
  border-radius: 16px;
  padding: 18px 20px 8px;

  p {
    color: var(--color-hop-txt);
    margin: 0;
  }
  ol {
    list-style: none;
    margin: 20px 0 0;
    padding: 0;
  }
`;

const Hop = styled.li`
  display: flex;
  flex-direction: column;
  height: 62px;
  justify-content: center;
  padding-inline-start: 38px;
  position: relative;

  /* The line from one light to the next. */
  & + &::after {
    background: #108d3280;
    content: '';
    height: 34px;
    inset-inline-start: 13px;
    position: absolute;
    top: -17px;
    width: 2px;
  }

  b {
    font-size: 15px;
    font-weight: 500;
  }
  small {
    color: var(--color-text-subtle);
    font-size: 13px;
  }
  code {
    font: 12px var(--font-mono), monospace;
    margin-inline-start: 4px;
  }
`;

const Light = styled.span`
  inset-inline-start: 6px;
  position: absolute;
  top: 23px;
`;
