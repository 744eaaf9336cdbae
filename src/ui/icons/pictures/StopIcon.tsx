/** Ends the recording of a voice note. */
export function StopIcon({ iconSize }: { readonly iconSize: number }) {
  return (
    <svg aria-hidden="true" width={iconSize} height={iconSize} viewBox="0 0 34 34" fill="none">
      <circle cx="17" cy="17" r="17" fill="#2F8FFF" />
      <rect x="11" y="11" width="12" height="12" rx="3" fill="#F0F0F0" />
    </svg>
  );
}
