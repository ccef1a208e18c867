// How many files this window has been asked to open so far. Who closes all tabs looks whether one has come meanwhile.

let asked = 0;

export const filesAsked = () => asked;

export function noteAsked(count: number): void {
  asked += count;
}
