/** Joins the navigation rail with a box beside it. */
export function SubMenuConnectIcon() {
  return (
    <svg aria-hidden="true" width="15" height="38" viewBox="0 0 15 38" fill="none">
      <path d="M0 0a7.52 7.52 0 0 0 15 0v38a7.52 7.52 0 0 0-15 0z" fill="var(--color-modal-bg)" />
    </svg>
  );
}
