/** Pastes a recovery phrase. */
export function PasteIcon({ iconSize }: { readonly iconSize: number }) {
  return (
    <svg aria-hidden="true" width={iconSize} height={iconSize} viewBox="0 0 22 22" fill="none">
      <path
        d="M7.5 4H6a2.5 2.5 0 0 0-2.5 2.5v10.5A2.5 2.5 0 0 0 6 19.5h10a2.5 2.5 0 0 0 2.5-2.5V6.5A2.5 2.5 0 0 0 16 4h-1.5"
        stroke="currentColor"
        strokeWidth="1.6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <rect
        x="7.5"
        y="2.3"
        width="7"
        height="3.6"
        rx="1.4"
        stroke="currentColor"
        strokeWidth="1.6"
      />
      <path
        d="M7.5 10.5h7M7.5 14.5h4.5"
        stroke="currentColor"
        strokeWidth="1.6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
