/** Two colours and a drawing in a square of 64 for each sound. */
const pictures: Readonly<Record<string, readonly [from: string, to: string, lines: string]>> = {
  // Loud and clear: rings of sound.
  '-CgQdX0iQOykPY-kKoVwCQ': [
    '#ff5f6d',
    '#ffc371',
    'M32 32m-6 0a6 6 0 1 0 12 0a6 6 0 1 0-12 0M32 14a18 18 0 0 1 18 18M32 50a18 18 0 0 1-18-18M32 5a27 27 0 0 1 27 27M32 59A27 27 0 0 1 5 32',
  ],
  // Lo-fi: a cassette.
  IH6Re65IT8SkaFzyt01Q5A: [
    '#536976',
    '#bbd2c5',
    'M13 21h38v23H13zM20 32a5 5 0 1 0 10 0a5 5 0 1 0-10 0M34 32a5 5 0 1 0 10 0a5 5 0 1 0-10 0M22 44l3-5h14l3 5',
  ],
  // Dizzy: a spiral.
  h9K2WnbWTaeWP41DXtcCNQ: [
    '#7f00ff',
    '#e100ff',
    'M32 32c0-4 6-4 6 1c0 7-12 8-13-1c-1-11 17-15 20-2c3 15-18 22-27 8C9 23 25 8 40 12',
  ],
  // Bright rap: a ray of light.
  qvvFRmQ_TjGnlZBcgB17xg: ['#f7971e', '#ffd200', 'M36 10L18 36h13l-4 18l19-27H33z'],
  // Church: an arched window.
  vocals2: ['#1c92d2', '#8fd3f4', 'M18 53V29a14 14 0 0 1 28 0v24zM32 15v38M18 35h28'],
  // A little less: a line that comes to rest.
  NphKmPpuSmKrnaA7zKiqUw: ['#a8c0ff', '#3f2b96', 'M8 32c4-18 8-18 12 0s8 12 11 0s6-6 8 0s4 2 5 0h12'],
  // Heartbreaker.
  F2Sv8NrcRz24qrdAIg37oA: [
    '#cb2d3e',
    '#ef473a',
    'M32 52C10 37 12 18 23 17c6 0 9 6 9 6s3-6 9-6c11 1 13 20-9 35zM33 24l-5 8h7l-4 9',
  ],
  // Maggot: a wriggle.
  '95dh1A9fRy_mmHtOTSwZpA': ['#0f9b0f', '#a8e063', 'M10 38c6-14 10-14 14-4s8 10 12-2s10-10 16 2M50 32h.1'],
  // Dancing shoes: steps.
  _KWCL0QGRsaFA2MvO_QuGQ: ['#f857a6', '#ff5858', 'M14 48h9V38h9V28h9V18h9'],
  // Vintage heat: a microphone of old.
  'oTO49oD9R8_P-gR8vlxdIA': [
    '#b79891',
    '#603813',
    'M24 22a8 8 0 0 1 16 0v9a8 8 0 0 1-16 0zM24 25h16M32 39v12M24 51h16',
  ],
}

export function VocalPicture({ presetId }: { presetId: string }) {
  const [from, to, lines] = pictures[presetId] ?? ['#888', '#444', '']
  const id = `vocal-picture-${presetId}`
  return (
    <svg viewBox="0 0 64 64" aria-hidden="true">
      <linearGradient id={id} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor={from} />
        <stop offset="1" stopColor={to} />
      </linearGradient>
      <rect width="64" height="64" fill={`url(#${id})`} />
      <path
        d={lines}
        fill="none"
        stroke="#fff"
        strokeWidth="2.5"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
