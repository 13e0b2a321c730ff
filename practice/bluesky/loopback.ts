import { Server } from "node:net";

const HOST = "127.0.0.1";

/**
 * Keeps what `start` starts on this machine: the reference servers listen on every address, and the accounts'
 * passwords are known to everybody.
 */
export async function startOnLoopback<T>(start: () => Promise<T>): Promise<T> {
  const listen = Server.prototype.listen;
  Server.prototype.listen = function (this: Server, ...parameters: unknown[]) {
    const [port, host] = parameters;
    if (typeof port === "number" && typeof host !== "string") parameters.splice(1, 0, HOST);
    return Reflect.apply(listen, this, parameters);
  };
  try {
    return await start();
  } finally {
    Server.prototype.listen = listen;
  }
}
