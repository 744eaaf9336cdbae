/** Makes a picture clickable. */
import { type CSSProperties, memo, type ReactNode, type Ref } from 'react';
import { type Clickable, IconBox } from './MivraIconButton';

type Props = Clickable & {
  readonly customIcon: ReactNode;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly ref?: Ref<HTMLElement>;
};

export const CustomIconButton = memo(function CustomIconButton({
  customIcon,
  className,
  style,
  onClick,
  ref,
  'aria-label': label,
}: Props) {
  if (!onClick) {
    return (
      <IconBox as="span" className={className} style={style} ref={ref as Ref<HTMLButtonElement>}>
        {customIcon}
      </IconBox>
    );
  }
  return (
    <IconBox
      type="button"
      className={className}
      style={style}
      ref={ref as Ref<HTMLButtonElement>}
      aria-label={label}
      onClick={event => {
        event.stopPropagation();
        onClick(event);
      }}
    >
      {customIcon}
    </IconBox>
  );
});
