// The menu of text fields and the Spelling section. The kit's page has no main process, so a few lines stand in for it.
import table from '../../src/main/spelling/shipped.json';
import { Field } from '../../src/renderer/kit/forms';
import { installTextMenu } from '../../src/renderer/text-menu/installTextMenu';
import type { Bridge, SpellingState, TextMenuData } from '../../src/shared/requests';
import { NOTHING_KNOWN } from '../../src/shared/textMenu';

const STATE: SpellingState = {
  source: 'bundled',
  enabled: true,
  languages: table.map(({ code, name }) => ({ code, name, selected: code === 'en-GB' })),
  words: ['Pellix', 'Tampere'],
  awaitsRestart: true,
};
const MENU: TextMenuData = { ...NOTHING_KNOWN, word: 'recieve', suggestions: ['receive', 'relieve'] };

export function installSpellingStandIn(): void {
  let answer: (data: TextMenuData, menu: number) => void;
  const spelling: Bridge['spelling'] = {
    get: async () => STATE,
    set: () => Promise.reject(new Error('Nothing is stored here.')), // the section then keeps what it shows
    menu: {
      ask: async menu => answer(MENU, menu),
      run: async () => {},
      onData(listener) {
        answer = listener;
        return () => {};
      },
    },
  };
  Object.assign(globalThis, { pellix: { spelling } });
  installTextMenu();
}

export function CheckedField() {
  return (
    <Field label="Right-click the text" stacked>
      <textarea spellCheck defaultValue="We recieve your letter." />
    </Field>
  );
}
