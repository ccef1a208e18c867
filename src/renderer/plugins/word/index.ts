// Converts pages into a Word document.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'word', name: 'Export to Word', version: '1.0.0', activate() {} });
