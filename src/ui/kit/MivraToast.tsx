/** What one toast says. */
import { css, styled } from 'styled-components';
import { MivraToastType } from '../../state/toasts';
import { MivraIcon, type MivraIconType } from '../icons';
import { Flex } from './Flex';
import { twoLines } from './Text';

interface Props {
  readonly title: string;
  readonly description?: string;
  readonly type: MivraToastType;
  /** In place of the type's icon; it then has no colour of its own. */
  readonly icon?: MivraIconType;
  readonly onToastClick?: () => void;
}

const ICONS: Readonly<Record<MivraToastType, { icon: MivraIconType; color: string }>> = {
  [MivraToastType.Info]: { icon: 'infoCircle', color: '#2F8FFF' },
  [MivraToastType.Success]: { icon: 'check', color: '#00A638' },
  [MivraToastType.Warning]: { icon: 'warning', color: '#F0AF13' },
  [MivraToastType.Error]: { icon: 'error', color: '#FF3C3C' },
};

export function MivraToast({ title, description, type, icon, onToastClick }: Props) {
  const look = ICONS[type] ?? { icon: 'info', color: undefined };
  const content = (
    <Flex container alignItems="center" cursor="inherit">
      <MivraIcon
        iconType={icon ?? look.icon}
        iconSize={description ? 'huge' : 'large'}
        iconColor={icon ? undefined : look.color}
      />
      <Words>
        <Title>{title}</Title>
        {description && <Description title={description}>{description}</Description>}
      </Words>
    </Flex>
  );
  return onToastClick ? (
    <Button type="button" onClick={onToastClick}>
      {content}
    </Button>
  ) : (
    <Block>{content}</Block>
  );
}

const block = css`
  flex: 1;
  min-width: 0;
`;

const Block = styled.div`
  ${block}
`;

const Button = styled.button`
  ${block}
  background: none;
  border: 0;
  border-radius: 10px;
  cursor: pointer;
  padding: 0;
  text-align: start;
`;

const Words = styled.span`
  margin-inline-start: 14px;
  min-width: 0;
`;

const Title = styled.span`
  display: block;
  font-size: 16px;
  overflow-wrap: anywhere;
`;

const Description = styled.span`
  color: var(--color-text-subtle);
  font-size: var(--font-size-sm);
  ${twoLines}
  /* Some languages need more words for what to do. */
  -webkit-line-clamp: 4;
`;
