import { Component, type ReactNode } from 'react';
import { type GestureResponderEvent, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { fingersAreOurs } from '../fingersAreOurs';

/** Percent. Nobody hits the very beginning with a finger, so near it the slider goes there by itself. */
const SNAPS_BELOW = 2;
/** Percent. A player needs a moment to follow; until it is this near, the knob stays where it was released. */
const HAS_FOLLOWED_WITHIN = 1.5;
const LEAST_KEY_STEP = 5;

export interface AudioProgressSliderProps {
  /** All positions are in percent. */
  progress?: number;
  width?: number;
  height?: number;
  knobWidth?: number;
  knobHeight?: number;
  color?: string;
  unfilledColor?: string;
  knobColor?: string;
  disabled?: boolean;
  /** Where only a few positions exist: as far as the next one. */
  keyStep?: number;
  /** Nobody needs a moment to follow, and the knob goes to the nearest position that exists. */
  followsAtOnce?: boolean;
  /** For a screen reader. */
  label?: string;
  onSeekStart?(): void;
  onSeekChange?(percent: number): void;
  onSeek?(percent: number): void;
  style?: StyleProp<ViewStyle>;
}

interface SliderState {
  dragged: number | null;
  /** Where the user has left the knob, until the player is there too. */
  committed: number | null;
}

const inRange = (percent: number): number => Math.min(100, Math.max(0, percent));

export class AudioProgressSlider extends Component<AudioProgressSliderProps, SliderState> {
  override state: SliderState = { dragged: null, committed: null };
  /** From the slider's left edge to the window's. */
  private left = 0;
  private hasSnapped = false;
  private last = 0;

  static getDerivedStateFromProps(
    { progress = 0 }: AudioProgressSliderProps,
    { committed }: SliderState,
  ): Partial<SliderState> | null {
    return committed !== null && Math.abs(progress - committed) < HAS_FOLLOWED_WITHIN ? { committed: null } : null;
  }

  private readonly isOurs = (): boolean => !this.props.disabled;

  private percentAt({ nativeEvent }: GestureResponderEvent): number {
    return ((nativeEvent.pageX - this.left) / Math.max(1, this.props.width ?? 150)) * 100;
  }

  private drag(percent: number): void {
    this.last = inRange(percent);
    this.setState({ dragged: this.last });
    this.props.onSeekChange?.(this.last);
  }

  private settle(): void {
    this.setState({ dragged: null, committed: this.props.followsAtOnce ? null : this.last });
    this.props.onSeek?.(this.last);
  }

  private readonly touched = (event: GestureResponderEvent): void => {
    const { pageX, locationX } = event.nativeEvent;
    this.left = pageX - locationX;
    this.hasSnapped = false;
    this.props.onSeekStart?.();
    this.drag(this.percentAt(event));
  };

  private readonly moved = (event: GestureResponderEvent): void => {
    if (this.hasSnapped) return;
    const percent = this.percentAt(event);
    this.hasSnapped = percent <= SNAPS_BELOW;
    this.drag(this.hasSnapped ? 0 : percent);
    if (this.hasSnapped) this.settle();
  };

  private readonly released = (): void => {
    if (!this.hasSnapped) this.settle();
  };

  private readonly pressed = ({ key }: { key: string }): void => {
    const length = Math.max(LEAST_KEY_STEP, this.props.keyStep ?? 0);
    const step = { ArrowRight: length, ArrowLeft: -length }[key];
    if (!step || this.props.disabled) return;
    this.props.onSeekStart?.();
    this.drag(this.shown() + step);
    this.settle();
  };

  private shown(): number {
    const { dragged, committed } = this.state;
    return dragged ?? committed ?? inRange(this.props.progress ?? 0);
  }

  override render(): ReactNode {
    const {
      width = 150,
      height = 6,
      knobWidth = 4,
      knobHeight = 18,
      color = 'orange',
      unfilledColor = 'white',
      knobColor = color,
      disabled = false,
      label = 'Position',
      style,
    } = this.props;
    const reach = Math.max(12, knobHeight);
    const filled = (this.shown() / 100) * width;
    const knobLeft = Math.min(width - knobWidth, Math.max(0, filled - knobWidth / 2));
    const round = { height, borderRadius: height / 2 };
    return (
      <View
        role="slider"
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(this.shown())}
        aria-disabled={disabled}
        tabIndex={disabled ? -1 : 0}
        {...{ onKeyDown: this.pressed }}
        onStartShouldSetResponderCapture={this.isOurs}
        onMoveShouldSetResponderCapture={this.isOurs}
        onResponderGrant={this.touched}
        onResponderMove={this.moved}
        onResponderRelease={this.released}
        onResponderTerminate={this.released}
        onResponderTerminationRequest={() => false}
        style={[{ width, height: height + 2 * reach }, styles.area, style]}
      >
        <View style={[styles.untouched, { width, backgroundColor: unfilledColor }, round]}>
          <View style={[{ width: filled, backgroundColor: color }, round]} />
        </View>
        <View
          style={[
            styles.untouched,
            styles.knob,
            { left: knobLeft, width: knobWidth, height: knobHeight, backgroundColor: knobColor },
            { top: reach + (height - knobHeight) / 2 },
          ]}
        />
      </View>
    );
  }
}

const styles = StyleSheet.create({
  area: { justifyContent: 'center', ...fingersAreOurs },
  /** The whole area is one target, whose left edge every touch is measured from. */
  untouched: { pointerEvents: 'none', overflow: 'hidden' },
  knob: { position: 'absolute', borderRadius: 1, boxShadow: '0 1px 2px rgba(0,0,0,0.3)' },
});
