/** The attachment menu's "Contacts". */
export function ContactsIcon() {
  return (
    <svg aria-hidden="true" width="30" height="30" viewBox="0 0 30 30" fill="none">
      <rect x="3" y="3" width="24" height="24" rx="7" stroke="#A7A7BA" strokeWidth="2" />
      <circle cx="15" cy="11.7" r="3.7" fill="#078720" />
      <path
        d="M8.5,21.56C8.5,18.88,11.1,16.6,15,16.6S21.5,18.88,21.5,21.56a1.04,1.04,0,0,1,-1.04,1.04H9.54a1.04,1.04,0,0,1,-1.04,-1.04Z"
        fill="#078720"
      />
    </svg>
  );
}
