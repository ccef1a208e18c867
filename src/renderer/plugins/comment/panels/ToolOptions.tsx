// The style of the tool in hand, before anything is drawn. The rows have the order of the inspector's.
import { TEXT_SIZES } from '../../../../shared/operations/annots';
import { Panel } from '../../../kit/groups';
import { useAnnots } from '../../../services/annotations/store/annotationStore';
import { COMMENT_TOOLS } from '../tools/commentTools';
import { setStyle, useTools } from '../tools/toolStore';
import { OpacityField, SizeField, Swatches } from './styleFields';

export function ToolOptions() {
  const { tool, styles } = useTools();
  const hasSelection = useAnnots(state => state.selected !== null);
  const { options } = COMMENT_TOOLS[tool];
  if (!options || hasSelection) return null;
  const style = styles[tool];
  return (
    <Panel key={tool} title="Tool options">
      <Swatches
        title={tool === 'textbox' ? 'Text colour' : 'Colour'}
        label="Tool colour"
        value={style.color}
        onChange={color => setStyle(tool, { color })}
      />
      {options.includes('fontSize') && (
        <SizeField
          label="Font size"
          aria-label="Tool font size"
          {...TEXT_SIZES}
          value={style.fontSize}
          onChange={size => setStyle(tool, { fontSize: size > 0 ? size : 12 })}
        />
      )}
      {options.includes('fill') && (
        <Swatches
          title="Fill"
          label="Tool fill"
          value={style.fill}
          onChange={fill => setStyle(tool, { fill })}
          onNone={() => setStyle(tool, { fill: null })}
        />
      )}
      <OpacityField label="Tool opacity" value={style.opacity} onChange={opacity => setStyle(tool, { opacity })} />
      {options.includes('width') && (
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
