import { type CSSProperties, type ReactElement, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { type PhoneView, showsCards, showsLock } from '../PhoneView';
import type { AppFrame } from './AppFrame';
import { AppSwitcher } from './AppSwitcher';
import { CaptureMark, Pointer } from './Captured';
import { CardsScreen } from './cards/CardsScreen';
import { CallCards, Lights } from './CallCards';
import { HomeScreen } from './HomeScreen';
import { LockScreen } from './LockScreen';
import { Banner, Tray } from './Notifications';
import { OpenQuestion } from './questions/OpenQuestion';
import { SettingsScreen } from './SettingsScreen';
import { SoftKeyboard } from './SoftKeyboard';
import { StatusBar } from './StatusBar';
import { usePhoneView } from './usePhoneView';
import { useVibration } from './useVibration';

export function PhonePicture({ frame }: { frame: AppFrame }): ReactElement {
  const view = usePhoneView();
  const phone = useRef<HTMLDivElement>(null);
  const scale = useScale(phone, view);
  useVibration(phone, view.vibration);
  const isAppInFront = view.appState !== null && view.place === 'front';
  const isLocked = showsLock(view);
  const measures = { '--width': `${view.size.width}px`, '--height': `${view.size.height}px`, '--scale': scale };

  return (
    <div ref={phone} className="phone" data-appearance={view.appearance} style={measures as CSSProperties}>
      <div className="screen" role="region" aria-label={`Screen of ${view.name}'s phone`}>
        {!isAppInFront && !isLocked && view.place !== 'settings' && view.place !== 'cards' && <HomeScreen />}
        <AppWindow frame={frame} view={view} />
        {view.appState && view.place === 'switcher' && <AppSwitcher />}
        {view.place === 'settings' && <SettingsScreen />}
        {showsCards(view) && <CardsScreen />}
        {view.keyboard && isAppInFront && <SoftKeyboard height={view.keyboard.height} />}
        {isAppInFront && !isLocked && <OpenQuestion />}
        {!view.isTrayOpen && isAppInFront && !isLocked && <Banner />}
        {isLocked && <LockScreen />}
        {view.isTrayOpen && <Tray />}
        <CallCards />
        <StatusBar />
        <Lights />
        <CaptureMark />
        <Pointer />
        {view.isScreenDark && <div className="darkScreen" role="img" aria-label="The screen is dark" />}
      </div>
    </div>
  );
}

function AppWindow({ frame, view }: { frame: AppFrame; view: PhoneView }): ReactElement {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => host.current!.append(frame.place), [frame]);
  const isHidden = view.appState === null || view.place !== 'front' || showsLock(view);
  return <div ref={host} className="app" data-place={view.place} inert={isHidden} />;
}

/** A phone that is taller than the window is drawn smaller; the app inside keeps its measures. */
function useScale(phone: RefObject<HTMLDivElement | null>, { size }: PhoneView): number {
  const [scale, setScale] = useState(1);
  useLayoutEffect(() => {
    const desk = phone.current!.parentElement!;
    const fit = (): void => {
      const { offsetWidth, offsetHeight } = phone.current!;
      setScale(Math.min(1, desk.clientWidth / offsetWidth, desk.clientHeight / offsetHeight));
    };
    const watcher = new ResizeObserver(fit);
    watcher.observe(desk);
    fit();
    return () => watcher.disconnect();
  }, [phone, size]);
  return scale;
}
