// One row of a panel's list that does something when it is chosen.
import type { ComponentProps } from 'react';
import { Button } from '../../kit/Button';
import { classNames } from '../../kit/classNames';
import './PanelRow.css';

/** It stands in an element of the class "panel-rows". */
export function PanelRow({ current, className, ...props }: ComponentProps<'button'> & { current?: boolean }) {
  return <Button className={classNames('row', className)} aria-current={current || undefined} {...props} />;
}
