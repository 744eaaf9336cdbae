/** Stands above "No Contact Found!". */
export function ContactEmptyIcon({ isDark }: { readonly isDark: boolean }) {
  const line = isDark ? '#65656E' : '#A3A3B2';
  const card = isDark ? '#1C1C26' : '#F0F0F0';
  return (
    <svg aria-hidden="true" width="129" height="125" viewBox="0 0 129 125" fill="none">
      <rect
        x="12"
        y="8"
        width="96"
        height="104"
        rx="14"
        fill={card}
        stroke={line}
        strokeWidth="4"
      />
      <circle cx="33" cy="34" r="6" fill={line} />
      <path
        d="M50 34h38"
        stroke={line}
        strokeWidth="5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <circle cx="33" cy="60" r="6" fill={line} />
      <path
        d="M50 60h28"
        stroke={line}
        strokeWidth="5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <circle cx="33" cy="86" r="6" fill={line} />
      <path
        d="M50 86h20"
        stroke={line}
        strokeWidth="5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M91 87l24 24M115 87l-24 24"
        stroke={card}
        strokeWidth="18"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
      <path
        d="M91 87l24 24M115 87l-24 24"
        stroke={line}
        strokeWidth="6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  );
}
