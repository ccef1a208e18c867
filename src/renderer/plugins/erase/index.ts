// The eraser for logos and stamps.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'erase', name: 'Erase', version: '1.0.0', activate() {} });
