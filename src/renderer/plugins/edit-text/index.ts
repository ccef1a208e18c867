// Edit mode: correcting, retyping and adding text.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'edit-text', name: 'Edit text', version: '1.0.0', activate() {} });
