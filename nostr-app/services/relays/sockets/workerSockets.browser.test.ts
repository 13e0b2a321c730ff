import { expect, test, vi } from "vitest";
import { getTestRelay } from "../../../../practice/nostr/testRelay.ts";
import { startSocketWorker, WorkerSockets } from "./workerSockets.ts";

async function setUp() {
  const sockets = new WorkerSockets();
  const worker = startSocketWorker();
  sockets.prepare(() => worker);
  await vi.waitFor(() => expect(sockets.isReady).toBe(true));
  return { sockets, worker };
}

test("a worker's socket talks to a relay, and ends like any other", async () => {
  const relay = getTestRelay("worker-socket");
  const { sockets } = await setUp();
  const socket = sockets.create(relay.url);
  expect(socket).not.toBeInstanceOf(WebSocket);
  const events: unknown[] = [];
  socket.onopen = () => socket.send('["REQ","x",{"limit":0}]');
  socket.onmessage = ({ data }) => void events.push(data);
  socket.onclose = () => void events.push("closed");
  await vi.waitFor(() => expect(events).toEqual(['["EOSE","x"]']));
  await relay.drop();
  await vi.waitFor(() => expect(events.at(-1)).toBe("closed"));

  const other = sockets.create(relay.url);
  await vi.waitFor(async () => expect(await relay.connections()).toBe(1));
  other.close();
  await vi.waitFor(async () => expect(await relay.connections()).toBe(0));
});

test("an address that can't be dialled is an error, not a crash", async () => {
  const { sockets } = await setUp();
  const socket = sockets.create("ftp://relay.example");
  await new Promise((resolve) => {
    socket.onerror = resolve;
  });
});

test("without its worker the page connects itself", async () => {
  const relay = getTestRelay("worker-lost");
  const { sockets, worker } = await setUp();
  const socket = sockets.create(relay.url);
  const closed = new Promise((resolve) => {
    socket.onclose = resolve;
  });
  worker.dispatchEvent(new ErrorEvent("error"));
  await closed;
  const own = sockets.create(relay.url);
  expect(own).toBeInstanceOf(WebSocket);
  own.close();
});
