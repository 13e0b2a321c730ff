import { createHash } from "node:crypto";
import { createServiceJwt } from "@atproto/xrpc-server";
import { drawScene } from "../../shared/pictures.ts";
import { readSampleVideo } from "../../shared/sampleVideo.ts";
import type { ReferenceServers } from "../servers.ts";
import { readCaller } from "./identity.ts";
import { type Call, getParameter, RawAnswer, type Routes, ServiceError } from "./router.ts";

const PREFIX = "/xrpc/app.bsky.video.";
const MAX_BYTES = 100_000_000;
/** What each look at a job finds, until it is done. */
const STEPS = [
  { state: "JOB_STATE_ENCODING", progress: 35 },
  { state: "JOB_STATE_ENCODING", progress: 80 },
  { state: "JOB_STATE_COMPLETED", progress: 100 },
];

interface Job {
  jobId: string;
  did: string;
  looks: number;
  blob: unknown;
}

interface Box {
  type: string;
  start: number;
  end: number;
}

function readBoxes(bytes: Buffer, start = 0, end = bytes.length): Box[] {
  const boxes: Box[] = [];
  for (let at = start; at + 8 <= end; ) {
    const size = bytes.readUInt32BE(at);
    if (size < 8) break;
    boxes.push({ type: bytes.toString("latin1", at + 4, at + 8), start: at, end: at + size });
    at += size;
  }
  return boxes;
}

/** Points into a film that consists of fragments; undefined for one that doesn't. */
function createPlaylist(film: Buffer): string | undefined {
  const boxes = readBoxes(film);
  const first = boxes.find(({ type }) => type === "moof");
  if (!first) return undefined;
  const parts = boxes.flatMap(({ type, start }, position) => {
    const data = boxes[position + 1];
    return type === "moof" && data ? [{ start, length: data.end - start }] : [];
  });
  return [
    "#EXTM3U",
    "#EXT-X-VERSION:7",
    "#EXT-X-TARGETDURATION:10",
    "#EXT-X-PLAYLIST-TYPE:VOD",
    `#EXT-X-MAP:URI="video.mp4",BYTERANGE="${first.start}@0"`,
    ...parts.flatMap(({ start, length }) => [
      "#EXTINF:2.0,",
      `#EXT-X-BYTERANGE:${length}@${start}`,
      "video.mp4",
    ]),
    "#EXT-X-ENDLIST",
    "",
  ].join("\n");
}

function serveRange(film: Buffer, { headers }: Call): RawAnswer {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? "") ?? [];
  const common = { "content-type": "video/mp4", "accept-ranges": "bytes" };
  if (from === undefined) return new RawAnswer(film, common);
  const start = Number(from);
  const end = Math.min(to ? Number(to) : film.length - 1, film.length - 1);
  const range = { "content-range": `bytes ${start}-${end}/${film.length}` };
  return new RawAnswer(film.subarray(start, end + 1), { ...common, ...range }, 206);
}

/** Takes uploads, "works" on them for a moment, and plays what the data server keeps. */
export function createVideoRoutes(servers: ReferenceServers, serviceDid: string): Routes {
  const { dataServer } = servers;
  const dataServerDid = dataServer.ctx.cfg.service.did;
  const jobs = new Map<string, Job>();

  const describe = ({ jobId, did, looks, blob }: Job) => {
    const step = STEPS[Math.min(looks, STEPS.length - 1)];
    return { jobId, did, ...step, ...(step?.progress === 100 ? { blob } : {}) };
  };

  async function keep(did: string, film: Buffer, type: string): Promise<unknown> {
    const keypair = await dataServer.ctx.actorStore.keypair(did);
    const token = await createServiceJwt({
      iss: did,
      aud: dataServerDid,
      lxm: "com.atproto.repo.uploadBlob",
      keypair,
    });
    const response = await fetch(`${dataServer.url}/xrpc/com.atproto.repo.uploadBlob`, {
      method: "POST",
      headers: { authorization: `Bearer ${token}`, "content-type": type },
      body: new Uint8Array(film),
    });
    const answer: { blob: unknown; message?: string } = await response.json();
    if (!response.ok)
      throw new ServiceError("UploadFailed", answer.message ?? "The data server refused the video", 502);
    return answer.blob;
  }

  /** The film itself when it can be streamed as it is; nothing here can convert another one. */
  const toPlayable = async (film: Buffer): Promise<Buffer> =>
    createPlaylist(film) ? film : readSampleVideo();

  async function findFilm(path: string): Promise<Buffer> {
    const [, , did = "", cid = ""] = path.split("/");
    const query = new URLSearchParams({ did, cid });
    const response = await fetch(`${dataServer.url}/xrpc/com.atproto.sync.getBlob?${query}`);
    if (!response.ok) throw new ServiceError("NotFound", "No such video", 404);
    return toPlayable(Buffer.from(await response.arrayBuffer()));
  }

  return {
    async [`${PREFIX}getUploadLimits`](call) {
      await readCaller(servers, serviceDid, call);
      return { canUpload: true, remainingDailyVideos: 25, remainingDailyBytes: 10_000_000_000 };
    },
    async [`${PREFIX}uploadVideo`](call) {
      // The token is the one that this service needs to write to the data server in the user's name.
      const audiences = [dataServerDid, "did:web:localhost"];
      const caller = await readCaller(servers, audiences, {
        ...call,
        path: "/xrpc/com.atproto.repo.uploadBlob",
      });
      const did = getParameter(call, "did");
      if (did !== caller) throw new ServiceError("AuthForbidden", "The token belongs to somebody else", 403);
      const film = await call.readBytes();
      if (film.length > MAX_BYTES) throw new ServiceError("VideoTooLarge", "Video is too large");
      const jobId = createHash("sha256").update(did).update(film).digest("hex").slice(0, 24);
      const known = jobs.get(jobId);
      if (known) {
        throw new ServiceError("already_exists", "Video already processed", 409, { ...describe(known) });
      }
      const job = { jobId, did, looks: 0, blob: await keep(did, await toPlayable(film), "video/mp4") };
      jobs.set(jobId, job);
      return { jobId, did, state: "JOB_STATE_CREATED", progress: 0 };
    },
    [`${PREFIX}getJobStatus`](call) {
      const job = jobs.get(getParameter(call, "jobId"));
      if (!job) throw new ServiceError("NotFound", "No such job", 404);
      const jobStatus = describe(job);
      job.looks += 1;
      return { jobStatus };
    },
    async "/watch/"(call) {
      const film = await findFilm(call.path);
      if (call.path.endsWith("/thumbnail.jpg")) {
        return new RawAnswer(await drawScene("hills", 960, 540, call.path), { "content-type": "image/jpeg" });
      }
      if (call.path.endsWith("/video.mp4")) return serveRange(film, call);
      return new RawAnswer(createPlaylist(film) ?? "", { "content-type": "application/vnd.apple.mpegurl" });
    },
  };
}
