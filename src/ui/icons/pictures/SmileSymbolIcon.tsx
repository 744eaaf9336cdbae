/** Follows the heading "Start a New Chat". */
export function SmileSymbolIcon() {
  return (
    <svg aria-hidden="true" width="23" height="21" viewBox="0 0 23 21" fill="none">
      <circle cx="6" cy="5.5" r="3" fill="#108D32" />
      <circle cx="17" cy="5.5" r="3" fill="#108D32" />
      <path
        d="M3 12.5c1.7 3.4 4.8 5.5 8.5 5.5s6.8-2.1 8.5-5.5"
        stroke="#00A638"
        strokeWidth="3"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
