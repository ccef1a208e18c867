// Chromium loads no page from app://, so app://HOST/ lives on an https address that never resolves.

export function toBrowserUrl(url: string): string {
  return url.replace(/^app:\/\/([a-z]+)\//, 'https://$1.pellix.invalid/');
}

export function toAppUrl(url: string): string {
  return url.replace(/^https:\/\/([a-z]+)\.pellix\.invalid\//, 'app://$1/');
}
