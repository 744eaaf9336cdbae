/** What the logos are made of: the mark, and the product's name. */

export const LogoMark = ({ transform }: { readonly transform: string }) => (
  <g transform={transform}>
    <path
      fill="#00bd40"
      d="M32.4 12A19.5 19.5 0 0 0 12.1 33H3a3 3 0 0 1-3-3V16.5A16.5 16.5 0 0 1 32.4 12z"
    />
    <path
      fill="none"
      stroke="#0085ff"
      strokeWidth="6"
      strokeLinejoin="round"
      d="M31.5 18a13.5 13.5 0 0 0 0 27H45V31.5A13.5 13.5 0 0 0 31.5 18z"
    />
  </g>
);

export const LogoName = ({ transform }: { readonly transform?: string }) => (
  <g transform={transform}>
    <path
      fill="#00bd40"
      d="M81.5 53.5V2.5h10.12L106 31.06 120.38 2.5H130.5V53.5h-9.2V21.37L108.94 44.32h-5.89L90.7 21.37V53.5z"
    />
    <path
      fill="#0085ff"
      d="M146.04 15.5h9.2V53.5h-9.2zM150.64 2a5.7 5.7 0 0 0 0 11.41h5.7v-5.7a5.7 5.7 0 0 0-5.7-5.7zM165.9 15.5h10.12L186.8 40.96 197.58 15.5h10.12L191.4 53.5h-9.2zM218.35 53.5V15.5h9.2v5.06C231.35 16.6 236.67 15.2 242.75 15.5v8.74C232.11 23.78 227.55 27.92 227.55 35.74V53.5zM268.41 15.5a19 19 0 0 0 0 38h19v-19a19 19 0 0 0-19-19zm0 8.56a10.44 10.44 0 0 1 0 20.89a10.44 10.44 0 0 1 0-20.89z"
    />
  </g>
);
