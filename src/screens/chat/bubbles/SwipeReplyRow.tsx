import { Component, type ReactNode } from 'react';
import { Animated, type GestureResponderEvent, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '../../../core/ui/Icon';

interface SwipeReplyRowProps {
  onReply(): void;
  /** The finger has gone far enough for an answer. */
  onHaptic(): void;
  children: ReactNode;
}

/** Sideways, the row follows the finger; up or down, the list does. Whichever comes first holds. */
const SIDEWAYS = 14;
const UP_OR_DOWN = 12;
const REPLIES_FROM = 56;
const FARTHEST = 84;

interface Point {
  x: number;
  y: number;
}

const pointOf = ({ nativeEvent }: GestureResponderEvent): Point => ({ x: nativeEvent.pageX, y: nativeEvent.pageY });

/** A row that is answered by a swipe. */
export class SwipeReplyRow extends Component<SwipeReplyRowProps, { isMoving: boolean }> {
  override state = { isMoving: false };
  private readonly offset = new Animated.Value(0);
  /** On the side that the row leaves free. */
  private readonly signs = [
    { left: 12, opacity: this.appearingTowards(REPLIES_FROM) },
    { right: 12, opacity: this.appearingTowards(-REPLIES_FROM) },
  ];
  private start: Point | null = null;
  private isArmed = false;

  private appearingTowards(offset: number): Animated.AnimatedInterpolation<number> {
    const [inputRange, outputRange] =
      offset > 0
        ? [
            [0, offset],
            [0, 1],
          ]
        : [
            [offset, 0],
            [1, 0],
          ];
    return this.offset.interpolate({ inputRange, outputRange, extrapolate: 'clamp' });
  }

  private readonly touched = (event: GestureResponderEvent): boolean => {
    this.start = pointOf(event);
    return false;
  };

  private readonly isSwipe = (event: GestureResponderEvent): boolean => {
    if (!this.start) return false;
    const { x, y } = pointOf(event);
    if (Math.abs(x - this.start.x) >= SIDEWAYS) return true;
    if (Math.abs(y - this.start.y) >= UP_OR_DOWN) this.start = null;
    return false;
  };

  private readonly moved = (event: GestureResponderEvent): void => {
    const way = pointOf(event).x - this.start!.x;
    const wasArmed = this.isArmed;
    this.isArmed = Math.abs(way) >= REPLIES_FROM;
    if (this.isArmed && !wasArmed) this.props.onHaptic();
    this.offset.setValue(Math.max(-FARTHEST, Math.min(way, FARTHEST)));
  };

  private readonly released = (): void => {
    const isReply = this.isArmed;
    this.cancelled();
    if (isReply) this.props.onReply();
  };

  private readonly cancelled = (): void => {
    this.isArmed = false;
    const back = { toValue: 0, bounciness: 4, speed: 20, useNativeDriver: true };
    Animated.spring(this.offset, back).start(() => this.setState({ isMoving: false }));
  };

  override render(): ReactNode {
    const { isMoving } = this.state;
    return (
      <View
        onStartShouldSetResponderCapture={this.touched}
        onMoveShouldSetResponderCapture={this.isSwipe}
        onResponderGrant={() => this.setState({ isMoving: true })}
        onResponderMove={this.moved}
        onResponderRelease={this.released}
        onResponderTerminate={this.cancelled}
        onResponderTerminationRequest={() => false}
        style={styles.row}
      >
        {isMoving
          ? this.signs.map((look, side) => (
              <Animated.View key={side} style={[styles.sign, look]}>
                <Icon name="reply" size={22} color="#7A8A94" />
              </Animated.View>
            ))
          : null}
        <Animated.View style={[{ transform: [{ translateX: this.offset }] }, isMoving && styles.moving]}>
          {this.props.children}
        </Animated.View>
      </View>
    );
  }
}

/** A browser scrolls up and down by itself, and leaves the rest to the row. */
const sidewaysIsOurs = { touchAction: 'pan-y' } as ViewStyle;

const styles = StyleSheet.create({
  row: { overflow: 'hidden', ...sidewaysIsOurs },
  sign: { position: 'absolute', top: 0, bottom: 8, justifyContent: 'center' },
  /** Lifting the finger presses nothing in the row. */
  moving: { pointerEvents: 'none' },
});
