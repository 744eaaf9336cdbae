/** A message request with a no-entry sign over its corner. */
export function DeclineMessageRequest({ iconSize }: { readonly iconSize: number }) {
  return (
    <svg aria-hidden="true" width={iconSize} height={iconSize} viewBox="0 0 30 30" fill="none">
      <path
        d="M14,3.5H14a10.5,10.5,0,0,1,10.5,10.5V14a10.5,10.5,0,0,1,-10.5,10.5H5.5a2,2,0,0,1,-2,-2V14a10.5,10.5,0,0,1,10.5,-10.5Z"
        stroke="var(--color-icon)"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M10.8 10.9a3.2 2.9 0 1 1 4.8 2.5c-1 .6-1.6 1.1-1.6 2"
        stroke="var(--color-icon)"
        strokeWidth="1.9"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <circle cx="14" cy="18.4" r="1.2" fill="var(--color-icon)" />
      <circle cx="22.5" cy="22.5" r="7.5" fill="var(--color-modal-icon-bg)" />
      <circle cx="22.5" cy="22.5" r="4.9" stroke="var(--color-icon)" strokeWidth="1.9" />
      <path d="M19.1 19.1l6.8 6.8" stroke="var(--color-icon)" strokeWidth="1.9" />
    </svg>
  );
}
