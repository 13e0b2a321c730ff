import { IdentityResolver } from "./network/atproto.ts";
import { completeSignIn } from "./network/auth/callbackPage.ts";
import { createAuth } from "./network/auth.ts";

window.location.href = await completeSignIn(createAuth({ identityResolver: new IdentityResolver() }));
