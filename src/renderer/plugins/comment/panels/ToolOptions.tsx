// The style of the tool in hand, before anything is drawn. The rows have the order of the inspector's.
import { Panel } from '../../../kit/groups';
import { useAnnots } from '../../../services/annotations/store/annotationStore';
import { setStyle, useTools, type ToolId } from '../tools/toolStore';
import { OpacityField, SizeField, Swatches } from './styleFields';

const FILLED: ToolId[] = ['rect', 'ellipse', 'polygon', 'cloud', 'callout'];
const LINED: ToolId[] = [...FILLED, 'line', 'arrow', 'polyline', 'ink'];

export function ToolOptions() {
  const { tool, styles } = useTools();
  const hasSelection = useAnnots(state => state.selected !== null);
  if (tool === 'select' || tool === 'stamp' || hasSelection) return null;
  const style = styles[tool];
  return (
    <Panel key={tool} title="Tool options">
      <Swatches
        title={tool === 'textbox' ? 'Text colour' : 'Colour'}
        label="Tool colour"
        value={style.color}
        onChange={color => setStyle(tool, { color })}
      />
      {(tool === 'textbox' || tool === 'callout') && (
        <SizeField
          label="Font size"
          aria-label="Tool font size"
          min={4}
          max={144}
          value={style.fontSize}
          onChange={size => setStyle(tool, { fontSize: size > 0 ? size : 12 })}
        />
      )}
      {FILLED.includes(tool) && (
        <Swatches
          title="Fill"
          label="Tool fill"
          value={style.fill}
          onChange={fill => setStyle(tool, { fill })}
          onNone={() => setStyle(tool, { fill: null })}
        />
      )}
      <OpacityField label="Tool opacity" value={style.opacity} onChange={opacity => setStyle(tool, { opacity })} />
      {LINED.includes(tool) && (
        <SizeField
          label="Line width"
          aria-label="Tool line width"
          min={0.5}
          max={24}
          step={0.5}
          value={style.width}
          onChange={width => setStyle(tool, { width: width > 0 ? width : 1 })}
        />
      )}
    </Panel>
  );
}
