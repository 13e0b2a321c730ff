import { IdentityResolver } from "./atproto.ts";
import { completeSignIn } from "./auth/callbackPage.ts";
import { createAuth } from "./auth.ts";

window.location.href = await completeSignIn(createAuth({ identityResolver: new IdentityResolver() }));
