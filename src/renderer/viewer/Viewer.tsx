// The scrolling area that shows the pages of the active tab. Only the rows around the view are laid out.
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { classNames } from '../kit/classNames';
import { useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { useNeighbourImages } from './images/useNeighbourImages';
import { handlePageKey, startTabbingAtPage } from './input/pageKeys';
import { usePageFocus } from './input/usePageFocus';
import { useSpaceHand } from './input/useSpaceHand';
import { useViewerPointer } from './input/useViewerPointer';
import { areaHeight } from './layout/scrollArea';
import { useScene } from './layout/useScene';
import { PageBoxes } from './PageBoxes';
import { copySelectedText } from './text/textSelection';
import { disarmMarquee, useViewer } from './viewerHandle';
import './Viewer.css';

export function Viewer({ tab }: { tab: DocumentTab }) {
  const element = useRef<HTMLDivElement>(null);
  const editing = useApp(state => state.mode === 'Edit');
  const presentation = useApp(state => state.presentation);
  const marqueeArmed = useViewer(state => state.marquee);
  const handTool = useApp(state => state.hand);
  const hand = useSpaceHand() || handTool;
  const { scene, change, onScroll, onScrollEnd } = useScene(tab, element, presentation);
  const { marquee, panning, handlers } = useViewerPointer(element, scene, change, hand);
  useNeighbourImages(scene);
  const focusTurned = usePageFocus(element, tab.page);
  // The viewer has the focus nearly always, so its ring shows only to someone who has come by Tab.
  const [tabbedInto, setTabbedInto] = useState(false);
  const { docId } = tab.info;
  useEffect(() => {
    if (!marqueeArmed) return;
    const onKey = ({ key }: { key: string }) => key === 'Escape' && disarmMarquee();
    window.addEventListener('keydown', onKey, { capture: true });
    return () => window.removeEventListener('keydown', onKey, { capture: true });
  }, [marqueeArmed]);

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    startTabbingAtPage(event, tab.page);
    if (scene && (!editing || presentation)) handlePageKey(event, scene, change, focusTurned);
  }

  return (
    <div
      ref={element}
      // Not "document": Orca would be silent about the first control behind it.
      role="region"
      aria-label={tab.file.name}
      tabIndex={0}
      data-doc-id={docId}
      className={classNames(
        'viewer',
        editing && 'editing',
        presentation && 'presenting',
        marqueeArmed && 'marquee-armed',
        hand && 'hand',
        panning && 'panning',
        tabbedInto && 'tabbed-into',
      )}
      onScroll={onScroll}
      onScrollEnd={onScrollEnd}
      onKeyDown={onKeyDown}
      onKeyUp={event => setTabbedInto(event.key === 'Tab' || (event.key === 'Shift' && tabbedInto))}
      onBlur={() => setTabbedInto(false)}
      onCopy={copySelectedText}
    >
      {scene && (
        <div
          className="viewer-content"
          style={{ width: scene.content.width, height: areaHeight(scene.content.height) }}
          onMouseDown={press => press.target === press.currentTarget && getSelection()?.removeAllRanges()}
          {...handlers}
        >
          <PageBoxes key={docId} scene={scene} viewer={element} />
          {marquee && (
            <div
              className="marquee"
              style={{
                left: scene.left + marquee.x,
                top: scene.top - scene.origin + marquee.y,
                width: marquee.width,
                height: marquee.height,
              }}
            />
          )}
        </div>
      )}
    </div>
  );
}
