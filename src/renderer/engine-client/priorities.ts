// The order in which a worker takes waiting calls: larger first.
export const PRIORITY = {
  pageTools: 200,
  dialogFacts: 160,
  tiles: 150,
  gridFingerprints: 150,
  stampPreview: 140,
  outline: 120,
  fullImage: 100,
  toolPreview: 90,
  quickImage: 80,
  fingerprints: 60,
  text: 30,
  links: 20,
  wholeText: 15,
  printing: 10,
  thumbnails: 1,
} as const;
