/** Copies a text beside which it stands, and says so. */
import { clipboard } from '../../shell/page/clipboard';
import { ToastUtils } from '../../state/toasts';
import { CustomIconButton } from '../icons/CustomIconButton';

interface Props {
  readonly content: string;
  /** Pixels. */
  readonly iconSize: number;
}

export const CopyIconButton = ({ content, iconSize }: Props) => (
  <CustomIconButton
    aria-label={i18n('editMenuCopy')}
    onClick={() => clipboard.writeText(content).then(ToastUtils.pushUserCopySuccess)}
  >
    <Sheets size={iconSize} />
  </CustomIconButton>
);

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
