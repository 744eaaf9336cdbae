/** An id as one reads it to somebody: whole, with a way to copy it. */
import { styled } from 'styled-components';
import { copyBodyToClipboard } from '../../messaging/actions/copy-text';
import { MivraIconButton } from '../icons';
import { tooltip } from '../kit/TooltipHost';

export const CopyableId = ({ id }: { readonly id: string }) => (
  <Frame>
    <code>{id}</code>
    {id && (
      <span {...tooltip(i18n('editMenuCopy'))}>
        <MivraIconButton
          iconType="copy"
          iconSize={20}
          aria-label={i18n('editMenuCopy')}
          onClick={() => copyBodyToClipboard(id)}
        />
      </span>
    )}
  </Frame>
);

const Frame = styled.div`
  align-items: center;
  background: var(--color-input-background);
  border-radius: 14px;
  display: flex;
  gap: 12px;
  margin-top: 6px;
  max-width: 420px;
  min-height: 46px;
  padding: 12px 16px;
  width: 100%;

  code {
    flex: 1;
    font: 14px / 1.6 var(--font-mono), monospace;
    overflow-wrap: anywhere;
  }
`;
