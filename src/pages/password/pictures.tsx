/** The password window's drawings. */

/** An open padlock before a dark cloud. */
export function LockImg() {
  return (
    <svg width="158" height="158" viewBox="0 0 158 158" aria-hidden="true">
      <path
        fill="#32363f"
        d="M40 124a29 29 0 0 1-5-57.500A36 36 0 0 1 100 46a30 30 0 0 1 27 27 26 26 0 0 1-5 51z"
      />
      <path
        fill="none"
        stroke="#00a638"
        strokeWidth="9"
        strokeLinecap="round"
        d="M60 76V52a19 19 0 0 1 37-6"
      />
      <clipPath id="lock-body">
        <rect x="47" y="74" width="64" height="54" rx="10" />
      </clipPath>
      <g clipPath="url(#lock-body)">
        <path fill="#00bd40" d="M47 74h64v54H47z" />
        <path
          stroke="#108d32"
          strokeWidth="5"
          d="M40 124l22-22M54 124l22-22M68 124l22-22M82 124l22-22M96 124l22-22"
        />
        <path fill="#00bd40" d="M47 74h64v30H47zM47 120h64v8H47z" />
      </g>
      <path stroke="#f0f0f0" strokeWidth="6" strokeLinecap="round" d="M79 87v8" />
    </svg>
  );
}

export function EyeIcon({ isClosed }: { readonly isClosed: boolean }) {
  return (
    <svg
      width="22"
      height="22"
      viewBox="0 0 24 24"
      aria-hidden="true"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.8"
      strokeLinecap="round"
    >
      <path d="M2 12c2.5-4.5 6-6.5 10-6.500s7.5 2 10 6.500c-2.5 4.5-6 6.5-10 6.500S4.5 16.5 2 12z" />
      <circle cx="12" cy="12" r="3" />
      {isClosed && <path d="M4 20L20 4" />}
    </svg>
  );
}

export function WarningIcon() {
  return (
    <svg width="25" height="25" viewBox="0 0 24 24" aria-hidden="true">
      <path
        fill="none"
        stroke="#ff3e3e"
        strokeWidth="2"
        strokeLinecap="round"
        strokeLinejoin="round"
        d="M12 3L1.5 21h21zM12 10v5M12 18v.01"
      />
    </svg>
  );
}
