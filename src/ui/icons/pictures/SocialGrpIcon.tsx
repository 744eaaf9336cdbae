/** The new-chat menu's "Social Group". */
export function SocialGrpIcon() {
  return (
    <svg aria-hidden="true" width="29" height="29" viewBox="0 0 29 29" fill="none">
      <path
        d="M14.45,1H14.45a5.7,5.7,0,0,1,5.7,5.7V6.7a5.7,5.7,0,0,1,-5.7,5.7H9.95a1.2,1.2,0,0,1,-1.2,-1.2V6.7a5.7,5.7,0,0,1,5.7,-5.7Z"
        fill="#00BD40"
      />
      <path
        d="M4.8 17.2a3 3 0 1 0 6 0a3 3 0 1 0-6 0zM18.1 17.2a3 3 0 1 0 6 0a3 3 0 1 0-6 0zM2 27.4c.2-3 2.5-4.7 5.8-4.7s5.6 1.7 5.8 4.7M15.3 27.4c.2-3 2.5-4.7 5.8-4.7s5.6 1.7 5.8 4.7"
        stroke="var(--color-icon)"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
