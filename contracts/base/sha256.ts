// Pages need digests at once, where the platform's own are only to be awaited.

// biome-ignore format: eight to a line, as the standard prints them
const roundConstants = new Int32Array([
  0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
  0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
  0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
  0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
  0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
  0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
  0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
  0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2,
]);

// biome-ignore format: one line
const initialState = [0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19];

/** The word as a signed number, which the engine keeps in a register: three times the speed. */
export function rotateRight(word: number, count: number): number {
  // The unsigned shift fills with zeros; copies of the sign bit would spoil the bits that the
  // other half supplies.
  return (word >>> count) | (word << (32 - count));
}

/** The text's bytes, the bit 1, zeros, and the length in bits, filling whole blocks of 64 bytes. */
function paddedBytes(text: string): DataView {
  const bytes = new TextEncoder().encode(text);
  // Nine bytes are the least that must follow: 0x80 and eight for the length. So 55 bytes fit one
  // block, (55 + 9) / 64 = 1, while 56 need two.
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  // DataView writes big-endian unless told otherwise, as SHA-256 requires. Three bytes of text
  // give the length 24.
  view.setBigUint64(padded.length - 8, BigInt(bytes.length) * 8n);
  return view;
}

/**
 * Overwrites all 64 words, so one array can serve every block.
 */
function fillSchedule(schedule: Int32Array, blocks: DataView, start: number): void {
  for (let i = 0; i < 16; i++) schedule[i] = blocks.getInt32(start + i * 4);
  for (let i = 16; i < 64; i++) {
    const early = schedule[i - 15]!;
    const late = schedule[i - 2]!;
    const sigma0 = rotateRight(early, 7) ^ rotateRight(early, 18) ^ (early >>> 3);
    const sigma1 = rotateRight(late, 17) ^ rotateRight(late, 19) ^ (late >>> 10);
    // The sum may exceed 32 bits but stays exact as a number, and storing it in the Int32Array
    // wraps it modulo 2^32.
    schedule[i] = schedule[i - 16]! + sigma0 + schedule[i - 7]! + sigma1;
  }
}

/**
 * Mixes one block into the state in place. The schedule must already be filled from that same
 * block.
 */
function compress(state: Int32Array, schedule: Int32Array): void {
  let a = state[0]!;
  let b = state[1]!;
  let c = state[2]!;
  let d = state[3]!;
  let e = state[4]!;
  let f = state[5]!;
  let g = state[6]!;
  let h = state[7]!;
  for (let i = 0; i < 64; i++) {
    const sum1 = rotateRight(e, 6) ^ rotateRight(e, 11) ^ rotateRight(e, 25);
    const choice = (e & f) ^ (~e & g);
    const first = (h + sum1 + choice + roundConstants[i]! + schedule[i]!) | 0;
    const sum0 = rotateRight(a, 2) ^ rotateRight(a, 13) ^ rotateRight(a, 22);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    h = g;
    g = f;
    f = e;
    e = (d + first) | 0;
    d = c;
    c = b;
    b = a;
    a = (first + sum0 + majority) | 0;
  }
  // Adding to the former state, instead of replacing it, chains each block to those before it.
  state[0]! += a;
  state[1]! += b;
  state[2]! += c;
  state[3]! += d;
  state[4]! += e;
  state[5]! += f;
  state[6]! += g;
  state[7]! += h;
}

export function sha256HexUtf8(text: string): string {
  const blocks = paddedBytes(text);
  // A fresh copy for each call, because compress changes it.
  const state = new Int32Array(initialState);
  const schedule = new Int32Array(64);
  for (let start = 0; start < blocks.byteLength; start += 64) {
    fillSchedule(schedule, blocks, start);
    compress(state, schedule);
  }
  // Words are signed, so -1 must become 4294967295 to print as "ffffffff". Padding keeps leading
  // zeros, which makes the result 64 digits long.
  return Array.from(state, (word) => (word >>> 0).toString(16).padStart(8, "0")).join("");
}
