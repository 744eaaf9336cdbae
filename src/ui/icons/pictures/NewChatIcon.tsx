/** The new-chat menu's "New Chat". */
export function NewChatIcon() {
  return (
    <svg aria-hidden="true" width="29" height="29" viewBox="0 0 29 29" fill="none">
      <path
        d="M11,2.3c3.5,0 6.51,2.06 7.89,5.04c-0.29,-0.02 -0.59,-0.04 -0.89,-0.04c-5.91,0 -10.7,4.79 -10.7,10.7c0,0.58 0.05,1.15 0.13,1.7h-3.63c-0.83,0 -1.5,-0.67 -1.5,-1.5v-7.2c0,-4.8 3.9,-8.7 8.7,-8.7z"
        fill="#00BD40"
      />
      <path
        d="M18,10.3H18a7.7,7.7,0,0,1,7.7,7.7V24.2a1.5,1.5,0,0,1,-1.5,1.5H18a7.7,7.7,0,0,1,-7.7,-7.7V18a7.7,7.7,0,0,1,7.7,-7.7Z"
        stroke="var(--color-icon)"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
