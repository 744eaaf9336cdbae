import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { TooltipHost, tooltip } from './TooltipHost';

export default {
  'on an element': () => (
    <div style={{ padding: 40 }}>
      <button type="button" {...tooltip('<img src="http://127.0.0.1:1"> is text')}>
        Point at me
      </button>
      <TooltipHost />
    </div>
  ),
} satisfies Fixtures;
