/** The mark of a selected row. */
export function CheckBoxTickIcon({ iconSize }: { readonly iconSize: number }) {
  return (
    <svg aria-hidden="true" width={iconSize} height={iconSize} viewBox="0 0 26 26" fill="none">
      <rect x="3.25" y="3.25" width="19.5" height="19.5" rx="3" fill="#108D32" />
      <path
        d="M8.4 13.4l3.1 3.1 6.1-6.6"
        stroke="#F0F0F0"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
