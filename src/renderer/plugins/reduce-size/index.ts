// Makes a file smaller.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'reduce-size', name: 'Reduce file size', version: '1.0.0', activate() {} });
