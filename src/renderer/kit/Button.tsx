// Buttons. Their looks are classes: "primary", "danger", "quiet", "link", "large", and "small" for icon buttons.
import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { isSecondClick } from './presses';
import { titleWithShortcut } from './shortcutHints';

/** Sends a form only when it says `type="submit"`. A double-click presses one that stays pressed, and doesn't release it again. */
export function Button({ onClick, ...props }: ComponentProps<'button'>) {
  const stays = props['aria-pressed'] !== undefined;
  return <button type="button" onClick={click => (stays && isSecondClick(click)) || onClick?.(click)} {...props} />;
}

interface IconButtonProps extends ComponentProps<'button'> {
  /** Its name for screen readers, and its tooltip. */
  label: string;
  shortcut?: string;
}

export function IconButton({ label, shortcut, className, ...props }: IconButtonProps) {
  return (
    <Button
      aria-label={label}
      title={titleWithShortcut(label, shortcut)}
      className={classNames('icon-button', className)}
      {...props}
    />
  );
}
