// Colours between a PDF's three numbers from 0 to 1 and a colour field's "#rrggbb".
import { clamp } from '../../shared/clamp';

type Rgb = [red: number, green: number, blue: number];

export function rgbToHex(color: Readonly<Rgb>): string {
  const digits = (channel: number) =>
    Math.round(clamp(channel, 0, 1) * 255)
      .toString(16)
      .padStart(2, '0');
  return `#${color.map(digits).join('')}`;
}

export function hexToRgb(hex: string): Rgb {
  const channel = (at: number) => parseInt(hex.slice(at, at + 2), 16) / 255;
  return [channel(1), channel(3), channel(5)];
}
