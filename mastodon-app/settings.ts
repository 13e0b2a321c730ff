/** What whoever runs the client fills in before building it. What an unset address belongs to is not drawn. */
export interface Settings {
  /** The client's name in window titles and towards servers. */
  MIRELO_CLIENT_NAME: string;
  /** The address under which the client is published, when sign-ins should return there and not to the page's own. */
  MIRELO_WEBSITE?: string;
  /** The server that the sign-in offers first. */
  MIRELO_DEFAULT_INSTANCE?: string;
  /** Where to get an account on that server. */
  MIRELO_DEFAULT_INSTANCE_REGISTRATION_URL?: string;
  MIRELO_PRIVACY_POLICY_URL?: string;
  /** Where the client's source lies. */
  MIRELO_SOURCE_URL?: string;
  /** Who made the client, as "name@server". */
  MIRELO_AUTHOR_ACCOUNT?: string;
  /** The account that tells news of the client, as "name@server". */
  MIRELO_CLIENT_ACCOUNT?: string;
  /** Where volunteers translate the client. */
  MIRELO_TRANSLATIONS_URL?: string;
  /** Ways to support the client. */
  MIRELO_SPONSOR_URL?: string;
  MIRELO_DONATE_URL?: string;
  MIRELO_OTHER_DONATION_URL?: string;
  /** What is new in each version. */
  MIRELO_CHANGES_URL?: string;
  /** The interface language for browsers whose own is not offered, by its code. */
  MIRELO_DEFAULT_LANG?: string;
  /** Hosts of the translation proxy, separated by blanks. */
  MIRELO_PARLON_INSTANCES?: string;
  /** What the proxy is, for whoever wants to know where their texts go. */
  MIRELO_PARLON_PROJECT_URL?: string;
  /** The key of the picture search in the composer. */
  MIRELO_GIPHY_API_KEY?: string;
  /** The service that describes pictures. */
  MIRELO_FERROWIN_URL?: string;
  /** What that service is. */
  MIRELO_FERROWIN_PROJECT_URL?: string;
  /** The server that visitors without an account read. */
  MIRELO_VISITOR_INSTANCE: string;
  /** Hosts that bridge posts of other networks, whose addresses hold the original's. */
  MIRELO_BRIDGE_HOSTS: string[];
  /** Hosts whose links look like posts of this network and are none. */
  MIRELO_FOREIGN_HOSTS: string[];
  /** Servers on this machine are asked without encryption. */
  MIRELO_PRACTICE: boolean;
}

export const settings: Settings = {
  MIRELO_CLIENT_NAME: "Mirelo",
  MIRELO_VISITOR_INSTANCE: "mastodon.social",
  MIRELO_BRIDGE_HOSTS: ["fed.brid.gy", "bsky.brid.gy"],
  MIRELO_FOREIGN_HOSTS: ["twitter.com", "x.com"],
  MIRELO_PRACTICE: false,
};
