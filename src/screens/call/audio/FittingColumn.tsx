import { type ReactElement, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { type Piece, whatFits } from './whatFits';

interface DrawnPiece extends Omit<Piece, 'height'> {
  drawn: ReactElement;
  /** Takes its share of the free room around it. */
  isLoose?: boolean;
}

/** From top to bottom. Names and windows are of all sizes: what has no room is left out, and nothing lies over anything. */
export function FittingColumn({ pieces }: { pieces: DrawnPiece[] }): ReactElement {
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  const [heights, setHeights] = useState<Record<string, number>>({});
  const fitting = whatFits(
    room,
    pieces.map((piece) => ({ ...piece, height: heights[piece.name] ?? 0 })),
  );
  return (
    <View style={styles.column} onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.height)}>
      {pieces.map(({ drawn, isLoose = false, name }) =>
        fitting.has(name) ? (
          <Measured
            key={name}
            isLoose={isLoose}
            measured={(height) => setHeights((known) => ({ ...known, [name]: height }))}
          >
            {drawn}
          </Measured>
        ) : null,
      )}
    </View>
  );
}

interface MeasuredProps {
  isLoose: boolean;
  measured(height: number): void;
  children: ReactNode;
}

/** One that a tap has made too large begins anew as it was at first, so that the tap doesn't cost the user all of it. */
function Measured({ children, isLoose, measured }: MeasuredProps): ReactElement {
  const first = useRef<number | null>(null);
  const leave = useEffectEvent(() => first.current !== null && measured(first.current));
  useEffect(() => () => void leave(), []);
  return (
    <View
      style={[styles.piece, isLoose && styles.loose]}
      onLayout={({ nativeEvent: { layout } }) => {
        first.current ??= layout.height;
        measured(layout.height);
      }}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { flex: 1, alignSelf: 'stretch', minWidth: 0, alignItems: 'center' },
  piece: { flexShrink: 0, maxWidth: '100%', alignItems: 'center' },
  loose: { marginVertical: 'auto' },
});
