/*
 * Registers applications, takes a person through a login page and trades the resulting code for an
 * access token. State passes through three maps kept per world: decide looks up the application
 * and stores a grant, and exchange uses up that grant and stores a token. Each step checks the
 * request against what the step before stored, so the order is register, authorize, token.
 * Revoking deletes the token again.
 */
import { createHash, randomBytes } from "node:crypto";
import { Answer } from "../../shared/http.ts";
import type { World } from "../world.ts";
import { ApiError, type ApiRoutes, type Ask } from "./ask.ts";

/**
 * redirectUris are compared as exact strings. server is the name of the server it was registered
 * on, and exchange refuses it on another.
 */
interface Application {
  id: string;
  secret: string;
  name: string;
  redirectUris: string[];
  server: string;
}
/**
 * Lives from the person's consent until the first attempt to exchange its code. challenge is
 * undefined if none was sent or the server's kind is older.
 */
interface Grant {
  code: string;
  clientId: string;
  redirectUri: string;
  challenge: string | undefined;
  scopes: string[];
  actor: string;
}

/**
 * Applications are keyed by client id, grants by code, tokens by the token text. A token may lack
 * a clientId, and then counts as nobody's when it is revoked.
 */
interface Logins {
  applications: Map<string, Application>;
  grants: Map<string, Grant>;
  /** Access tokens, each with the server that gave it and the account's address. */
  tokens: Map<string, { actor: string; server: string; scopes: string[]; clientId?: string }>;
}
const loginsOf = new WeakMap<World, Logins>();

/**
 * Creates the maps on first use and returns the stored ones, so changes by a caller are seen by
 * the others.
 */
export function getLogins(world: World): Logins {
  const logins = loginsOf.get(world) ?? { applications: new Map(), grants: new Map(), tokens: new Map() };
  loginsOf.set(world, logins);
  return logins;
}

export const ALL_SCOPES = ["read", "write", "follow", "push"];

/**
 * 24 random bytes make 32 characters without padding, and base64url needs no escaping in an
 * address.
 */
const createSecret = () => randomBytes(24).toString("base64url");
/**
 * Writes numeric character references, such as number 60 for a less-than sign. Single quotes pass
 * unchanged, so attributes filled with this must stand in double quotes.
 */
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** A public key for push messages; no message is ever sent with it. */
export const VAPID_KEY =
  "BCk-QqERU0q-CfYZjcuB6lnyyOYfJ2AifKqfeGIm7Z-HiTU5T9eTG5GxVA0_OH5mMlI4UkkDTpaZwozy0TzdZ2M";

/**
 * problem goes into the page as HTML without escaping, so callers must pass fixed text and not
 * input.
 */
function showLoginPage(ask: Ask, problem = ""): Answer {
  const { server, input } = ask;
  const application = getLogins(ask.world).applications.get(input.text("client_id") ?? "");
  // An unknown client gives undefined here and fails like an unregistered address. The answer is a
  // page and not a redirect, because the address isn't one that the application registered.
  if (!application?.redirectUris.includes(input.text("redirect_uri") ?? "")) {
    return Answer.page("An error has occurred", "<p>Client authentication failed due to unknown client.</p>");
  }
  // Carries the request's parameters, such as scope and code_challenge, over to the POST, where
  // decide reads them. The form's own fields are left out, or a retry after a wrong password would
  // send them twice and write the password into the page.
  const hidden = Object.entries(input.all())
    .filter(([name]) => !["email", "password", "decision"].includes(name))
    .map(
      ([name, value]) =>
        `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(String(value))}">`,
    )
    .join("");
  const page = Answer.page(
    `Log in to ${server.kind.title}`,
    `<p>${escapeHtml(application.name)} would like to use your account.</p>${problem && `<p role="alert">${problem}</p>`}
    <form method="post" action="/oauth/authorize">${hidden}
    <p><label>E-mail address <input name="email" autocomplete="username"></label></p>
    <p><label>Password <input name="password" type="password" autocomplete="current-password"></label></p>
    <button name="decision" value="authorize">Authorize</button> <button name="decision" value="deny">Deny</button></form>`,
  );
  return page;
}

function decide(ask: Ask): Answer {
  const { input, world, server } = ask;
  const redirectUri = input.text("redirect_uri") ?? "";
  const { applications, grants } = getLogins(world);
  const clientId = input.text("client_id") ?? "";
  // Checked again because a POST can arrive without the login page having been shown.
  if (!applications.get(clientId)?.redirectUris.includes(redirectUri)) return showLoginPage(ask);
  // set keeps other parameters that the registered address already has and adds the answer to
  // them.
  const goBack = (query: Record<string, string>) => {
    const address = new URL(redirectUri);
    for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value);
    return new Answer(302, "", { location: address.href });
  };
  if (input.text("decision") === "deny") {
    return goBack({
      error: "access_denied",
      error_description: "The resource owner or authorization server denied the request.",
    });
  }
  // What was typed is trimmed and put in lower case but the stored values are not, so stored
  // e-mail addresses and usernames must be in lower case to match.
  const name = input.text("email")?.trim().toLowerCase();
  const actor = [...world.actors.values()].find(
    (each) => each.home === server.kind.name && (each.email === name || each.username === name),
  );
  // An unknown name and a wrong password get the same message, so it doesn't tell whether the
  // account exists.
  if (!actor || actor.password !== input.text("password"))
    return showLoginPage(ask, "Invalid e-mail address or password.");
  const code = createSecret();
  // Dropping the challenge on an older server makes exchange expect no verifier there. A missing
  // scope becomes "read".
  grants.set(code, {
    code,
    clientId,
    redirectUri,
    challenge: server.kind.isOlder ? undefined : input.text("code_challenge"),
    scopes: (input.text("scope") ?? "read").split(/\s+/).filter(Boolean),
    actor: actor.uri,
  });
  return goBack({ code });
}

function fail(error: string, description: string): Answer {
  return new Answer(400, { error, error_description: description });
}

function exchange(ask: Ask): Answer | object {
  const { input, world, server } = ask;
  const { applications, grants, tokens } = getLogins(world);
  const application = applications.get(input.text("client_id") ?? "");
  const secret = input.text("client_secret");
  // An unknown client id fails the first comparison too, as undefined is no server's name. The
  // secret is compared only if one was sent.
  if (application?.server !== server.kind.name || (secret !== undefined && secret !== application.secret)) {
    return fail("invalid_client", "Client authentication failed due to unknown client.");
  }
  const code = input.text("code") ?? "";
  const grant = grants.get(code);
  // Deleted before the checks, so a code works for one attempt, even a failed one.
  grants.delete(code);
  const invalid =
    "The provided authorization grant is invalid, expired, revoked, or was issued to another client.";
  // The code is bound to the client and the address it was issued for; both must be repeated
  // exactly.
  if (!grant || grant.clientId !== application.id || grant.redirectUri !== input.text("redirect_uri")) {
    return fail("invalid_grant", invalid);
  }
  // A server without such checks takes a verifier for a mistake.
  const verifier = input.text("code_verifier");
  const challenge = verifier && createHash("sha256").update(verifier).digest("base64url");
  // Without verifier and challenge both sides are undefined and pass. If just one of them is
  // there, or the hash differs, the exchange fails.
  if (challenge !== grant.challenge) return fail("invalid_grant", invalid);
  const token = createSecret();
  tokens.set(token, {
    actor: grant.actor,
    server: server.kind.name,
    scopes: grant.scopes,
    clientId: application.id,
  });
  return {
    access_token: token,
    token_type: "Bearer",
    scope: grant.scopes.join(" "),
    created_at: Math.floor(Date.now() / 1000),
  };
}

export const oauthRoutes: ApiRoutes = {
  "POST /api/v1/apps": ({ input, world, server }) => {
    const name = input.text("client_name");
    // Addresses may be separated by spaces or line breaks; empty parts are dropped.
    const redirectUris = (input.text("redirect_uris") ?? "").split(/\s+/).filter(Boolean);
    if (!name || redirectUris.length === 0) throw new ApiError(422, "Validation failed: Name can't be blank");
    const application = {
      id: createSecret(),
      secret: createSecret(),
      name,
      redirectUris,
      server: server.kind.name,
    };
    getLogins(world).applications.set(application.id, application);
    // id is a fresh number for display. Later requests must use client_id, the key in the
    // applications map.
    return {
      id: world.createId(),
      name,
      website: input.text("website") ?? null,
      scopes: (input.text("scopes") ?? "read").split(" "),
      redirect_uri: redirectUris.join("\n"),
      redirect_uris: redirectUris,
      client_id: application.id,
      client_secret: application.secret,
      client_secret_expires_at: 0,
      vapid_key: server.kind.canPush ? VAPID_KEY : "",
    };
  },
  "GET /api/v1/apps/verify_credentials": () => ({
    name: "Mirelo",
    website: null,
    scopes: ["read"],
    redirect_uris: [],
  }),
  "GET /oauth/authorize": (ask) => showLoginPage(ask),
  "POST /oauth/authorize": decide,
  "POST /oauth/token": exchange,
  "POST /oauth/revoke": ({ input, world }) => {
    const { applications, tokens } = getLogins(world);
    const application = applications.get(input.text("client_id") ?? "");
    // A token that isn't in the map has no owner and passes the owner test; deleting it then
    // changes nothing and the answer is still an empty success.
    const owner = tokens.get(input.text("token") ?? "")?.clientId;
    // No client can end what another one was given.
    const isOwner = !owner || owner === application?.id;
    if (!isOwner || application?.secret !== input.text("client_secret")) {
      return new Answer(403, {
        error: "unauthorized_client",
        error_description: "You are not authorized to revoke this token",
      });
    }
    tokens.delete(input.text("token") ?? "");
    return {};
  },
  "GET /.well-known/oauth-authorization-server": ({ server }) => {
    // Matches decide, which ignores code_challenge on these servers.
    if (server.kind.isOlder) return new Answer(404, { error: "Not Found" });
    return {
      issuer: `${server.origin}/`,
      authorization_endpoint: `${server.origin}/oauth/authorize`,
      token_endpoint: `${server.origin}/oauth/token`,
      revocation_endpoint: `${server.origin}/oauth/revoke`,
      scopes_supported: ["read", "write", "follow", "push", "profile"],
      response_types_supported: ["code"],
      grant_types_supported: ["authorization_code", "client_credentials"],
      code_challenge_methods_supported: ["S256"],
    };
  },
};
