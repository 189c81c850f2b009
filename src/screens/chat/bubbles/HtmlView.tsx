import type { ReactElement } from 'react';
import { StyleSheet, Text as Run, View } from 'react-native';
import { Text } from 'react-native-paper';
import { fixedWidthFont } from '../../../core/ui/fixedWidthFont';
import type { BubbleColors } from './bubbleColors';
import type { HtmlBlock, HtmlRun } from './htmlLayout';
import { HtmlPicture } from './HtmlPicture';
import { Link } from './messageLinks';

interface HtmlViewProps {
  blocks: readonly HtmlBlock[];
  colors: BubbleColors;
}

export const HtmlView = ({ blocks, colors }: HtmlViewProps): ReactElement => (
  <>
    {blocks.map((block, place) => (
      <View key={place} style={place > 0 && isApart(blocks[place - 1]!, block) && styles.apart}>
        <Block block={block} colors={colors} />
      </View>
    ))}
  </>
);

/** Lines and the items of lists follow each other closely; everything else has some air. */
const isApart = (...neighbours: HtmlBlock[]): boolean =>
  neighbours.some((block) => (block.kind === 'text' ? block.isParagraph : block.kind !== 'item'));

function Block({ block, colors }: { block: HtmlBlock; colors: BubbleColors }): ReactElement {
  const edge = { borderColor: colors.shade };
  switch (block.kind) {
    case 'text':
      return (
        <Text style={[styles.text, { color: colors.text, textAlign: block.align }]}>
          {block.runs.map((run, place) => (
            <HtmlText key={place} run={run} colors={colors} />
          ))}
        </Text>
      );
    case 'picture':
      return <HtmlPicture address={block.address} name={block.name} color={colors.text} />;
    case 'line':
      return <View style={[styles.line, edge]} />;
    case 'item':
      return (
        <View style={styles.item}>
          <Text style={[styles.text, { color: colors.text }]}>{block.marker}</Text>
          <View style={styles.content}>
            <HtmlView blocks={block.blocks} colors={colors} />
          </View>
        </View>
      );
    case 'table':
      return <HtmlTable rows={block.rows} colors={colors} />;
    default:
      return (
        <View style={block.kind === 'quote' ? [styles.quote, edge] : [styles.code, { backgroundColor: colors.shade }]}>
          <HtmlView blocks={block.blocks} colors={colors} />
        </View>
      );
  }
}

function HtmlText({ colors, run }: { run: HtmlRun; colors: BubbleColors }): ReactElement {
  const look = [run.look, run.isTyped && [styles.typed, fixedWidthFont()]];
  if (run.address) return <Link text={run.text} address={run.address} color={colors.link} style={look} />;
  return <Run style={look}>{run.text}</Run>;
}

type Rows = Extract<HtmlBlock, { kind: 'table' }>['rows'];

const HtmlTable = ({ colors, rows }: { rows: Rows; colors: BubbleColors }): ReactElement => (
  <>
    {rows.map((row, place) => (
      <View key={place} style={[styles.row, place > 0 && [styles.nextRow, { borderColor: colors.shade }]]}>
        {row.map(({ blocks, columns }, column) => (
          <View key={column} style={[styles.cell, { flex: columns }]}>
            <HtmlView blocks={blocks} colors={colors} />
          </View>
        ))}
      </View>
    ))}
  </>
);

const styles = StyleSheet.create({
  apart: { marginTop: 8 },
  text: { fontSize: 16, lineHeight: 22, letterSpacing: 0, writingDirection: 'auto' },
  typed: { fontSize: 14 },
  line: { borderTopWidth: 1 },
  quote: { borderLeftWidth: 3, paddingLeft: 10 },
  code: { borderRadius: 6, padding: 8 },
  item: { flexDirection: 'row', gap: 8 },
  content: { flex: 1 },
  row: { flexDirection: 'row', gap: 10, paddingVertical: 4 },
  nextRow: { borderTopWidth: 1 },
  cell: { minWidth: 0 },
});
