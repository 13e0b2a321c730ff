const RATE = 8000;

/** A few strokes of a bell as a WAV file; each note is a frequency in hertz. */
export function ringBell(notes: number[], secondsEach = 0.8): Buffer {
  const samples = Math.round(notes.length * secondsEach * RATE);
  const header = Buffer.alloc(44);
  header.write("RIFF", 0);
  header.writeUInt32LE(36 + samples, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(RATE, 24);
  header.writeUInt32LE(RATE, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write("data", 36);
  header.writeUInt32LE(samples, 40);
  const data = Buffer.alloc(samples);
  for (let index = 0; index < samples; index++) {
    const seconds = (index / RATE) % secondsEach;
    const frequency = notes[Math.floor(index / RATE / secondsEach)] ?? 440;
    const tone =
      Math.sin(2 * Math.PI * frequency * seconds) + 0.5 * Math.sin(2 * Math.PI * frequency * 2.76 * seconds);
    data[index] = 128 + Math.round(60 * tone * Math.exp(-4 * seconds));
  }
  return Buffer.concat([header, data]);
}
