import { initClient } from "../api/clients.ts";
import { forgetAnswers } from "../api/forgetAnswers.ts";
import { initAccount } from "../api/initAccount.ts";
import { initInstance, initPreferences } from "../api/initClients.ts";
import { getAccessToken } from "../login/oauth.ts";
import { readVerifier } from "../login/verifier.ts";
import { loadAccountSettings } from "../state/settings.ts";
import { getAccountByAccessToken } from "../storage/accounts.ts";
import { getCredentialApplication } from "../storage/credentialApplications.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import { askForHomePage } from "./earlyHomePage.ts";
import type { Session } from "./openSession.ts";
import { settle } from "./settle.ts";

/** Makes an account of the code with which a server has sent the browser back. */
export async function completeSignIn(code: string): Promise<Session> {
  const server = store.session.get("instanceURL") ?? store.local.get("instanceURL");
  const instanceURL = server?.toLowerCase() ?? "";
  const application = getCredentialApplication(instanceURL);
  if (!application) throw new Error(`No application is registered on ${instanceURL}`);
  const { client_id, client_secret, vapid_key } = application;
  const answer = await getAccessToken({
    instanceURL,
    client_id,
    client_secret,
    code,
    code_verifier: readVerifier(),
  });
  const accessToken = isRecord(answer) ? answer.access_token : undefined;
  if (typeof accessToken !== "string" || !accessToken) throw new Error("The server gave no access token");

  const client = initClient({ instance: instanceURL, accessToken });
  const instance = initInstance(client, instanceURL);
  await initAccount(client, instanceURL, accessToken, vapid_key, { client_id, client_secret });
  if (!getAccountByAccessToken(accessToken)) throw new Error("The account could not be stored");
  await forgetAnswers();
  // Preferences are kept for the current account, which is the new one only now.
  void askForHomePage(client);
  await settle([instance, initPreferences(client)]);
  loadAccountSettings();
  const redirect = store.session.get("loginRedirect") ?? undefined;
  store.session.del("loginRedirect");
  return { isLoggedIn: true, redirect };
}
