/** The new-chat menu's "Secret Group". */
export function SecretGrpIcon() {
  return (
    <svg aria-hidden="true" width="29" height="29" viewBox="0 0 29 29" fill="none">
      <circle cx="9.5" cy="9" r="4.5" fill="#00BD40" />
      <path
        d="M1.5,23.22C1.5,18.73,4.7,15.2,9.5,15.2S17.5,18.73,17.5,23.22a1.28,1.28,0,0,1,-1.28,1.28H2.78a1.28,1.28,0,0,1,-1.28,-1.28Z"
        fill="#00BD40"
      />
      <path
        d="M16.6 5.8a4 4 0 1 1 0 6.9M20 16.5c4 .4 6.8 3 7 7h-6.5"
        stroke="var(--color-icon)"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
