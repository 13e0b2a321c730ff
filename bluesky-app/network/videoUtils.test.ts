/*
 * Tests the check of a file's type and size, and the uploader's way from the limits through the
 * upload to the finished job. The network is a fake VideoApi whose status answers are queued in
 * advance, and time is faked, so a test moves the clock itself to get past the pauses between
 * readings and attempts.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createOutage, createRefusal } from "../dataLayer/requests/fixture.ts";
import { type VideoApi, type VideoJobStatus, VideoUploader, validateVideoFile } from "./videoUtils.ts";

/**
 * The size is laid over an empty File, so a case of 500 MB takes no memory.
 */
const fileOf = (type: string, size: number) =>
  Object.defineProperty(new File([], "clip", { type }), "size", { value: size });
const job = (status: Partial<VideoJobStatus>): VideoJobStatus => ({
  jobId: "job-1",
  did: "did:plc:a",
  state: "JOB_STATE_ENCODING",
  ...status,
});
const blob = { $type: "blob", mimeType: "video/mp4", size: 3, ref: { $link: "bafy" } } as const;

/**
 * Status readings take the given answers from the front. When none is left the job stays in
 * encoding, so polling goes on until something else ends it.
 */
function apiAnswering(...statuses: VideoJobStatus[]) {
  return {
    getVideoUploadLimits: vi.fn<VideoApi["getVideoUploadLimits"]>(async () => ({ canUpload: true })),
    uploadVideoBlob: vi.fn<VideoApi["uploadVideoBlob"]>(async () => job({ state: "JOB_STATE_CREATED" })),
    getVideoJobStatus: vi.fn<VideoApi["getVideoJobStatus"]>(async () => statuses.shift() ?? job({})),
  };
}

describe("validateVideoFile", () => {
  // The first file breaks both rules and must be refused for its type, which is checked first. The
  // last has exactly the greatest size allowed and passes.
  it.each([
    ["video/x-matroska", 500_000_000, "UNSUPPORTED_TYPE"],
    ["image/gif", 150_000_000, "TOO_LARGE"],
    ["video/mp4", 100_000_001, "TOO_LARGE"],
    ["video/quicktime", 100_000_000, undefined],
  ])("%s of %i bytes: %s", (type, size, code) => {
    const check = () => validateVideoFile(fileOf(type, size));
    if (code) expect(check).toThrow(expect.objectContaining({ code }));
    else expect(check).not.toThrow();
  });
});

describe("VideoUploader", () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it("follows the job, one reading an interval, until the video is ready", async () => {
    const api = apiAnswering(job({ progress: 40 }), job({ state: "JOB_STATE_COMPLETED", blob }));
    const onProgress = vi.fn();
    const onJobStart = vi.fn();
    const done = new VideoUploader(api).upload(fileOf("video/mp4", 3), { onProgress, onJobStart });
    // The first reading is made at once and the second after 1500 ms, so one millisecond earlier
    // only the first has been reported.
    await vi.advanceTimersByTimeAsync(1499);
    expect(onProgress.mock.calls).toEqual([["JOB_STATE_ENCODING", 40]]);
    await vi.advanceTimersByTimeAsync(1);
    await expect(done).resolves.toEqual(blob);
    expect(onProgress).toHaveBeenLastCalledWith("JOB_STATE_COMPLETED", 0);
    expect(onJobStart).toHaveBeenCalledWith(expect.objectContaining({ jobId: "job-1" }));
  });

  // The service's error goes before its message, and a fixed text stands in when both are missing.
  // A completed job without a blob is a failure as well.
  it.each([
    [{ state: "JOB_STATE_FAILED", error: "too dark", message: "no" }, "too dark"],
    [{ state: "JOB_STATE_FAILED", message: "no" }, "no"],
    [{ state: "JOB_STATE_FAILED" }, "Video processing failed"],
    [{ state: "JOB_STATE_COMPLETED" }, "Video job completed but returned no blob"],
  ])("ends with the service's reason: %o", async (status, message) => {
    await expect(new VideoUploader(apiAnswering(job(status))).pollJob("job-1")).rejects.toThrow(message);
  });

  it("begins again when the service is busy or the line breaks, and asks on when an answer is lost", async () => {
    const lost = createOutage();
    const api = apiAnswering(job({ state: "JOB_STATE_COMPLETED", blob }));
    api.getVideoUploadLimits.mockRejectedValueOnce(createRefusal(503));
    api.uploadVideoBlob.mockRejectedValueOnce(lost);
    api.getVideoJobStatus.mockRejectedValueOnce(lost);
    const done = new VideoUploader(api).upload(fileOf("video/mp4", 3));
    // The first attempt fails at the limits, the second at the upload, and the third gets through.
    // The time must cover the pauses after both failures and the 1500 ms that follow the lost
    // status answer.
    await vi.advanceTimersByTimeAsync(21_500);
    await expect(done).resolves.toEqual(blob);
    expect(api.uploadVideoBlob).toHaveBeenCalledTimes(2);
  });

  it("sends nothing when the account may not upload", async () => {
    const api = apiAnswering();
    api.getVideoUploadLimits.mockResolvedValue({ canUpload: false, message: "Daily limit reached" });
    // The clock isn't moved here: if this refusal were taken for a passing one, the uploader would
    // pause and the promise would stay open.
    await expect(new VideoUploader(api).upload(fileOf("video/mp4", 3))).rejects.toThrow(
      "Daily limit reached",
    );
    expect(api.uploadVideoBlob).not.toHaveBeenCalled();
  });

  it("asks no more once it was aborted during a pause", async () => {
    const api = apiAnswering();
    const abort = new AbortController();
    const done = new VideoUploader(api).pollJob("job-1", { signal: abort.signal });
    // Attached before the abort, because the promise rejects while the clock is being advanced and
    // would otherwise have no handler by then.
    const outcome = expect(done).rejects.toBe("replaced");
    await vi.advanceTimersByTimeAsync(100);
    abort.abort("replaced");
    // The pause isn't cut short by the abort. The signal is looked at when the 1500 ms are over,
    // before another question goes out.
    await vi.advanceTimersByTimeAsync(5000);
    await outcome;
    expect(api.getVideoJobStatus).toHaveBeenCalledTimes(1);
  });
});
