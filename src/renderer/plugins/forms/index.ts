// Filling in, resetting and flattening forms.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'forms', name: 'Forms', version: '1.0.0', activate() {} });
