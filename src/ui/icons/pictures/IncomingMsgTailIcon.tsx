/** The tail of a received bubble, in the bubble's colour. */
export function IncomingMsgTailIcon() {
  return (
    <svg
      className="points-aside"
      aria-hidden="true"
      width="19"
      height="17"
      viewBox="0 0 19 17"
      fill="none"
    >
      <path
        d="M7 0c0 6.6-1.9 11.6-6.3 15.5A.86.86 0 0 0 1.3 17H19V0z"
        fill="var(--color-received-message-background)"
      />
    </svg>
  );
}
