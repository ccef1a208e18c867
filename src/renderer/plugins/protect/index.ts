// Protect mode: passwords, redaction and sanitising.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'protect', name: 'Protect', version: '1.0.0', activate() {} });
