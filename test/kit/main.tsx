// The kit's page: every specimen once in each theme.
import '../../src/renderer/kit/styles.css';
import './gallery.css';
import { createRoot } from 'react-dom/client';
import { TooltipLayer } from '../../src/renderer/kit/TooltipLayer';
import { SpellingSettings } from '../../src/renderer/text-menu/SpellingSettings';
import { Buttons, Choices, Colours, Fields, Groups, Lists, Messages, Sliders } from './controlSpecimens';
import { HELD_OPEN, HeldOpen, Openers } from './overlaySpecimens';
import { CheckedField, installSpellingStandIn } from './spellingSpecimens';

const SPECIMENS = {
  Buttons: <Buttons />,
  'Toolbar, segmented control, tabs': <Groups />,
  Fields: <Fields />,
  'Check boxes and radio buttons': <Choices />,
  'Sliders and progress': <Sliders />,
  'Panel, list, empty state': <Lists />,
  Messages: <Messages />,
  'Colours and type': <Colours />,
  'To try': <Openers />,
  'Text menu': <CheckedField />,
  'Spelling settings': <SpellingSettings />,
};

/** What opens over the window takes the theme of the whole page, so that follows the half in use. */
function Theme({ theme }: { theme: 'light' | 'dark' }) {
  const takeOver = () => (document.documentElement.dataset.theme = theme);
  return (
    <section className="gallery" data-theme={theme} onPointerEnter={takeOver} onFocus={takeOver}>
      {Object.entries(SPECIMENS).map(([title, specimen]) => (
        <article key={title}>
          <h2>{title}</h2>
          {specimen}
        </article>
      ))}
      {Object.keys(HELD_OPEN).map(name => (
        <article key={name}>
          <h2>{name}</h2>
          <HeldOpen name={name} theme={theme} />
        </article>
      ))}
    </section>
  );
}

installSpellingStandIn();
const query = new URLSearchParams(location.search);
document.documentElement.dataset.theme = query.get('theme') ?? 'light';
document.body.inert = query.has('open'); // or it would take the focus from the page around it
createRoot(document.getElementById('root')!).render(
  HELD_OPEN[query.get('open') ?? ''] ?? (
    <>
      <Theme theme="light" />
      <Theme theme="dark" />
      <TooltipLayer />
    </>
  ),
);
