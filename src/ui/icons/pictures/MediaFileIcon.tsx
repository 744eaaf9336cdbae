/** The attachment menu's "Media Files". */
export function MediaFileIcon() {
  return (
    <svg aria-hidden="true" width="30" height="31" viewBox="0 0 30 31" fill="none">
      <path
        d="M18.5 3.5H9A3.5 3.5 0 0 0 5.5 7v17A3.5 3.5 0 0 0 9 27.5h12a3.5 3.5 0 0 0 3.5-3.5V9.5z"
        stroke="#A7A7BA"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M18.5 3.5V8A1.5 1.5 0 0 0 20 9.5h4.5z"
        fill="#A7A7BA"
        stroke="#A7A7BA"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M10.5 16h9M10.5 21.5h6"
        stroke="#078720"
        strokeWidth="2.6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
