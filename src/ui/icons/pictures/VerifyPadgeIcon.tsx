/** Marks an account that holds a name of the name service. */
export function VerifyPadgeIcon({ size }: { readonly size?: number }) {
  return (
    <svg aria-hidden="true" width={size || 25} height={size || 25} viewBox="0 0 30 30" fill="none">
      <path
        d="M11.42 3.97A4.4 4.4 0 0 1 18.58 3.97A4.4 4.4 0 0 1 24.38 8.18A4.4 4.4 0 0 1 26.6 15A4.4 4.4 0 0 1 24.38 21.82A4.4 4.4 0 0 1 18.58 26.03A4.4 4.4 0 0 1 11.42 26.03A4.4 4.4 0 0 1 5.62 21.82A4.4 4.4 0 0 1 3.4 15A4.4 4.4 0 0 1 5.62 8.18A4.4 4.4 0 0 1 11.42 3.97z"
        fill="#00BD40"
        stroke="var(--name-badge-line)"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M10.3 15.4l3.2 3.2 6.2-6.6"
        stroke="var(--name-badge-line)"
        strokeWidth="2.4"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
