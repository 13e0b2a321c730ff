import { Answer, type Call, type Routes } from "../../shared/http.ts";
import { isEvent } from "../relays/messages.ts";
import { CustodyError, type KeyCustody } from "../services/custody/custody.ts";

/** Pages talk to the window that has opened them. */
const toScript = (value: string) => JSON.stringify(value).replaceAll("<", "\\u003c");

/** A choice of sign-in addresses; each button hands its value to the client. */
function createChoice(title: string, choices: [label: string, message: string][]): Answer {
  const buttons = choices.map(
    ([label, message]) => `<p><button onclick='opener.postMessage(${message}, "*")'>${label}</button>`,
  );
  return Answer.page(title, buttons.join(""));
}

async function readEvent({ readJson }: Call) {
  const event: unknown = await readJson();
  if (!isEvent(event)) throw new CustodyError(400, "No event");
  return event;
}

const getHeader = ({ headers }: Call, name: string) => headers[name]?.toString();

/** Words refusals as the service does. */
function guard(handle: (call: Call) => unknown) {
  return async (call: Call) => {
    try {
      return (await handle(call)) ?? {};
    } catch (error) {
      if (error instanceof CustodyError) return new Answer(error.status, { error: error.message });
      throw error;
    }
  };
}

/** The centre: it knows who signs in, and lends its address to the signers of its accounts. */
export function createCentralRoutes(custody: KeyCustody, emails: string[]): Routes {
  const email = (call: Call) => custody.readToken(call.headers.authorization);
  const routes: Routes = {
    "GET /login/google": () =>
      createChoice(
        "Sign in to the practice network",
        emails.map((each) => [each, `{token: ${toScript(custody.createToken(each))}}`]),
      ),
    "GET /account": (call) => custody.getAccount(email(call)) ?? new Answer(404, { error: "No account" }),
    async "POST /register"(call) {
      custody.register(email(call), await readEvent(call), getHeader(call, "x-zirarazuruv-session"));
      return {};
    },
    "GET /profiles": (call) => new Answer(200, custody.listProfiles(email(call))),
    async "POST /profiles"(call) {
      const { name } = await call.readJson();
      return custody.createProfile(email(call), String(name));
    },
    "DELETE /account": (call) => custody.deleteAccount(email(call)),
  };
  return Object.fromEntries(Object.entries(routes).map(([key, handle]) => [key, guard(handle)]));
}

/** One of the operators, who each hold a shard of every key. */
export function createOperatorRoutes(
  custody: KeyCustody,
  emails: string[],
  getOrigin: (site: string) => string,
): Routes {
  return {
    "POST /po/register": guard(async (call) => {
      const token = getHeader(call, "x-zirarazuruv-operator-token");
      custody.storeShard(getOrigin(call.site), await readEvent(call), token);
    }),
    "GET /po/recover/google"({ site }) {
      const shards = emails.flatMap((email): [string, string][] => {
        const shard = custody.getShard(getOrigin(site), email);
        return shard ? [[email, toScript(shard)]] : [];
      });
      return createChoice("Get your shard back", shards);
    },
  };
}
