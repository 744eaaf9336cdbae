/** The tail of a sent bubble, in the bubble's colour. */
export function OutgoingMsgTailIcon() {
  return (
    <svg
      className="points-aside"
      aria-hidden="true"
      width="19"
      height="17"
      viewBox="0 0 19 17"
      fill="none"
    >
      <path d="M12 0c0 6.6 1.9 11.6 6.3 15.5a.86.86 0 0 1-.6 1.5H0V0z" fill="var(--sent-bubble)" />
    </svg>
  );
}
