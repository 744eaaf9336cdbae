/** The content of `network.json`: all that differs from one deployment of the network to the next. */

export interface NetworkServer {
  readonly url: string;
  /** X25519, 64 hex digits. */
  readonly publicKey: string;
}

export interface NetworkFile {
  readonly seedNodes: { readonly mainnet: readonly string[]; readonly testnet: readonly string[] };
  /** By host name. Needed for seeds over https only: one without an entry is not asked. */
  readonly seedCertificates: Readonly<
    Record<
      string,
      { readonly ca: string; readonly keyPin: string; readonly certificatePin: string }
    >
  >;
  readonly fileServer: NetworkServer;
  readonly roomServer: NetworkServer;
  readonly pushServer: NetworkServer;
  readonly iceServers: readonly {
    readonly urls: string;
    readonly username: string;
    readonly credential: string;
  }[];
  /** Where installed copies find new versions. Absent where nobody releases any. */
  readonly releases?: {
    /** The address of the folder with the feeds and archives. */
    readonly feed: string;
    /** Ed25519, 64 hex digits. */
    readonly publicKey: string;
  };
  readonly explorer: { readonly mainnet: string; readonly testnet: string };
  /** Empty where there is no such page. */
  readonly links: {
    readonly website: string;
    readonly privacy: string;
    readonly terms: string;
    readonly support: string;
    readonly releaseNotes: string;
  };
}
