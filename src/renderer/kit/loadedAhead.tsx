// A component whose code comes when it is first shown, or before that: it then stands there at once, and misses no click.
import { lazy, Suspense, useState, type ComponentType } from 'react';

export function loadedAhead<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: ComponentType<Props> | undefined;
  const prepare = async () => (loaded ??= await load());
  const Awaited = lazy(async () => ({ default: await prepare() }));

  function Component(props: Props) {
    // The same for as long as it is shown. Another would begin anew, and lose what is being drawn.
    const [Shown] = useState<ComponentType<Props>>(() => loaded ?? (Awaited as unknown as ComponentType<Props>));
    return (
      <Suspense>
        <Shown {...props} />
      </Suspense>
    );
  }
  return { Component, prepare };
}
