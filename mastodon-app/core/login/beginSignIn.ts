import { confirmRefusal, isRefused } from "../api/pageLogin.ts";
import { getAccounts, hasAccountInInstance } from "../storage/accounts.ts";
import {
  type CredentialApplication,
  getCredentialApplication,
  isCredentialApplication,
  storeCredentialApplication,
} from "../storage/credentialApplications.ts";
import { store } from "../storage/store.ts";
import { parseURL } from "../util/domain.ts";
import { fetchWhole } from "../util/fetchWhole.ts";
import { serverURL } from "../util/serverURL.ts";
import { wait } from "../util/wait.ts";
import {
  getAuthorizationURL,
  getPKCEAuthorizationURL,
  getRedirectURI,
  registerApplication,
  supportsPKCE,
} from "./oauth.ts";
import { deleteVerifier, keepVerifier, noteBeginning } from "./verifier.ts";

const LOOKUP_TIMEOUT_MS = 15_000;

/** The server would not take this client. */
export class RegistrationRefusedError extends Error {
  override name = "RegistrationRefusedError";
}

/** Some servers answer for accounts that carry another name. */
async function findDelegate(domain: string): Promise<string> {
  try {
    const text = await fetchWhole(`${serverURL(domain)}/.well-known/host-meta`, (answer) => answer.text());
    const document = new DOMParser().parseFromString(text, "text/xml");
    const template = document.querySelector("Link")?.getAttribute("template");
    return (template && parseURL(template)?.host) || domain;
  } catch {
    return domain;
  }
}

/** Servers send nobody back to an address that they weren't told, such as that of the same page by another name. */
const leadsHere = ({ redirect_uri: known }: CredentialApplication) =>
  typeof known !== "string" || known.split(/\s+/).includes(getRedirectURI());

/** Servers delete clients that nobody uses, so a stored registration counts only beside a login that works. */
async function findApplication(domain: string) {
  const known = getCredentialApplication(domain);
  if (!known || !leadsHere(known)) return null;
  const tokens = getAccounts().flatMap(({ instanceURL, accessToken }) =>
    instanceURL === domain && accessToken ? [accessToken] : [],
  );
  const checked = Promise.all(tokens.map((token) => confirmRefusal(token, domain)));
  await Promise.race([checked, wait(LOOKUP_TIMEOUT_MS)]);
  return tokens.every(isRefused) ? null : known;
}

async function register(domain: string) {
  const application = await registerApplication({ instanceURL: domain });
  if (!isCredentialApplication(application)) throw new RegistrationRefusedError();
  storeCredentialApplication(domain, application);
  return application;
}

/** What a sign-in needs of a server, asked side by side: one that never answers then holds nobody up twice. */
const askServer = (domain: string) =>
  Promise.all([
    findApplication(domain).then((known) => known ?? register(domain)),
    supportsPKCE({ instanceURL: domain }),
  ]);

/** Prepares a sign-in and gives the address of the server's page where the user allows this client. */
export async function beginSignIn(server: string): Promise<string> {
  const typed = server.toLowerCase();
  const asked = askServer(typed);
  // Where another server answers for this one, it doesn't matter what this one refuses.
  asked.catch(() => {});
  const domain = await findDelegate(typed);
  // The tab's own copy is safe from sign-ins in other tabs.
  for (const storage of [store.local, store.session]) storage.set("instanceURL", domain);
  deleteVerifier();
  const [application, isProvable] = await (domain === typed ? asked : askServer(domain));
  const request = {
    instanceURL: domain,
    client_id: application.client_id,
    forceLogin: hasAccountInInstance(domain),
  };
  noteBeginning();
  if (!isProvable || !isSecureContext) return getAuthorizationURL(request);
  const [address, verifier] = await getPKCEAuthorizationURL(request);
  keepVerifier(verifier);
  return address;
}
