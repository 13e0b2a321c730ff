/** What is fixed when the client is built. The build writes it into the head of each page, before any script. */
export interface BuildEnvironment {
  /** The host under which the client is published; its OAuth client identifier lies there. */
  hostName: string;
  /** Short commit identifier, 8 hexadecimal digits. */
  gitCommit: string;
  environment: "production" | "development";
  /** Three numbers separated by dots. */
  version: string;
  /** The plugin SDK lies at "/plugin-sdk/" + this name. */
  pluginSdkFileName: string;
  /** Scopes separated by single blanks. */
  oauthScopes: string;
  /** Scopes whose absence does not make a session out of date. */
  oauthOptionalScopes: string;
  /** True only in builds made for automated browser driving. */
  playwright: boolean;
  /** The OAuth client asks the serving host for a signed client assertion. */
  useConfidentialOauth: boolean;
}

declare global {
  var env: BuildEnvironment;
}

export function readEnv(): Readonly<BuildEnvironment> {
  return globalThis.env;
}
