/** The setting "Remove Account Password". */
export function RemovePasswordIcon() {
  return (
    <svg aria-hidden="true" width="24" height="24" viewBox="0 0 26 25" fill="none">
      <path d="M7.5 10V7a5 5 0 0 1 10 0v3" stroke="var(--color-text)" strokeWidth="2" />
      <rect
        x="3.5"
        y="10"
        width="18"
        height="12"
        rx="2.5"
        stroke="var(--color-text)"
        strokeWidth="2"
      />
      <circle cx="8.3" cy="16" r="1.3" fill="var(--color-text)" />
      <circle cx="12.7" cy="16" r="1.3" fill="var(--color-text)" />
      <path
        d="M17.5 17l5 5M22.5 17l-5 5"
        stroke="#202329"
        strokeWidth="5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M17.5 17l5 5M22.5 17l-5 5"
        stroke="#FF3E3E"
        strokeWidth="2.2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
