// Buttons. Their looks are classes: "primary", "danger", "quiet", "link", "large", and "small" for icon buttons.
import type { ComponentProps } from 'react';
import { classNames } from './classNames';
import { titleWithShortcut } from './shortcutHints';

/** Sends a form only when it says `type="submit"`. */
export function Button(props: ComponentProps<'button'>) {
  return <button type="button" {...props} />;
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
