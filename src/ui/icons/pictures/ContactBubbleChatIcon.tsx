/** Opens a chat with a shared contact. */
export function ContactBubbleChatIcon({ color }: { readonly color: string }) {
  return (
    <svg aria-hidden="true" width="29" height="26" viewBox="0 0 29 26" fill="none">
      <path
        d="M20.91,8.12c4.02,0.67 7.09,4.17 7.09,8.38v7c0,0.83 -0.67,1.5 -1.5,1.5h-7c-3.31,0 -6.19,-1.9 -7.59,-4.67c5.16,-0.9 9.09,-5.41 9.09,-10.83c0,-0.47 -0.03,-0.93 -0.09,-1.38z"
        fill="#078720"
      />
      <path
        d="M10,0.5H10a9,9,0,0,1,9,9V9.5a9,9,0,0,1,-9,9H2.5a1.5,1.5,0,0,1,-1.5,-1.5V9.5a9,9,0,0,1,9,-9Z"
        fill={color}
      />
    </svg>
  );
}
