/** Copies a text beside which it stands, and says so. */
import { type MouseEvent, memo, type Ref } from 'react';
import { clipboard } from '../../shell/page/clipboard';
import { ToastUtils } from '../../state/toasts';
import { CustomIconButton } from '../icons/CustomIconButton';

interface Props {
  readonly content: string;
  /** Pixels. */
  readonly iconSize: number;
  readonly isHidden?: boolean;
  readonly margin?: string;
  readonly id?: string;
  /** What follows once it is copied. Without it the glyph is only drawn: what stands around it takes the click, and copies. */
  readonly onClick?: (event: MouseEvent<HTMLElement>) => void;
  readonly ref?: Ref<HTMLElement>;
}

export const CopyIconButton = memo(function CopyIconButton({
  content,
  iconSize,
  isHidden,
  margin,
  onClick,
  ...rest
}: Props) {
  const shared = {
    ...rest,
    style: { display: isHidden ? 'none' : undefined, margin },
    customIcon: <Sheets size={iconSize} />,
  };
  if (!onClick) {
    return <CustomIconButton {...shared} />;
  }
  return (
    <CustomIconButton
      {...shared}
      aria-label={i18n('editMenuCopy')}
      onClick={async event => {
        await clipboard.writeText(content);
        ToastUtils.pushUserCopySuccess();
        onClick(event);
      }}
    />
  );
});

/** Two of them, each with a folded corner. */
function Sheets({ size }: { readonly size: number }) {
  return (
    <svg
      aria-hidden="true"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="var(--color-accent)"
      strokeWidth="1.7"
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      <path d="M8 17H5.500a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h5L14 6.500" />
      <path d="M10.500 3v3.500H14" />
      <path d="M12 8h5l3.500 3.500V19a2 2 0 0 1-2 2H12a2 2 0 0 1-2-2v-9a2 2 0 0 1 2-2z" />
      <path d="M17 8v3.500h3.500" />
    </svg>
  );
}
