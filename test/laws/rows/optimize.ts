import { BALANCED, withImage } from '../../support/fixtures/sizeFixture';
import { law, type Subject } from '../law';

const file = () => withImage({});
const reducing = ({ docId }: Subject) => ({ docId, settings: { ...BALANCED, grayscale: true }, baselineSize: 1e6 });

export const laws = [
  law('optimize.reduce', { file, args: reducing }),
  law('optimize.apply', {
    file,
    async args(subject) {
      const { replacements } = await subject.call('optimize.reduce', reducing(subject));
      return { ...reducing(subject), replacements };
    },
  }),
];
