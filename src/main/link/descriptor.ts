/** What the cloud service hands out for a grant: where the gateway stands and what opens its door. */
export interface SessionDescriptor {
  baseUrl?: string;
  /** A second address of the same gateway. */
  fallbackUrl?: string;
  /** Where the requests to the cloud service go first. */
  controlUrl?: string;
  /** The tickets that the cloud's edge wants to see. */
  headers: Record<string, string>;
  expiresAt?: number;
  credentialsRefreshAfterSeconds?: number;
  receivedAt: number;
  /** Opens the next session. */
  refresh?: string;
  failuresBeforeRefresh?: number;
  /** "limited" for a member of somebody else's cloud computer. */
  access?: string;
  capabilities?: unknown;
  cloud?: unknown;
}
