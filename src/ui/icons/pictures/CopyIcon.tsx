/** Two sheets, in the colour of the text beside them. */
export function CopyIcon({
  iconSize,
  color,
}: {
  readonly iconSize: number;
  readonly color: string;
}) {
  return (
    <svg aria-hidden="true" width={iconSize} height={iconSize} viewBox="0 0 20 20" fill="none">
      <rect x="2.5" y="6.5" width="11" height="11" rx="2.5" stroke={color} strokeWidth="1.5" />
      <path
        d="M6.5 6.5V5A2.5 2.5 0 0 1 9 2.5h6A2.5 2.5 0 0 1 17.5 5v6a2.5 2.5 0 0 1-2.5 2.5h-1.5"
        stroke={color}
        strokeWidth="1.5"
      />
    </svg>
  );
}
