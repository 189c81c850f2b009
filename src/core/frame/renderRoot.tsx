import { Fragment, type ReactNode } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import { PaperProvider } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { SetCallerIdModal } from '../../accounts/SetCallerIdModal';
import darkLinen from '../../app/assets/images/dark_linen.png';
import lightLinen from '../../app/assets/images/light_linen.png';
import { ShowLogsModal } from '../../diagnostics/ShowLogsModal';
import { objectSerial } from '../../foundation/objectSerial';
import { routerHistory } from '../../foundation/routerHistory';
import { LocationPrivacyDisclosureModal } from '../../location/LocationPrivacyDisclosureModal';
import { phone } from '../../platform/phone';
import { QosSummaryModal } from '../../quality/QosSummaryModal';
import { PointerGuideOverlay } from '../../screens/call/PointerGuideOverlay';
import type { Nuvra } from '../Nuvra';
import { operations } from '../operations';
import type { Route } from '../routes';
import { darkMode } from '../ui/darkMode';
import { InfoModal } from '../ui/InfoModal';
import { LoadingScreen } from '../ui/LoadingScreen';
import { NotificationCenter } from '../ui/NotificationCenter';
import { paperSettings } from '../ui/paperSettings';
import { getAppPaperTheme } from '../ui/paperTheme';
import { Picture } from '../ui/Picture';
import { StatusBox } from '../ui/StatusBox';
import { ThemedAlertHost } from '../ui/ThemedAlertHost';
import { type WindowEdges, WindowEdgesContext } from '../ui/windowEdges';
import { type FrameMargins, frameMargins } from './frameMargins';
import { loadingText } from './loadingText';
import { SignOut } from './SignOut';
import { SyncOverlay } from './SyncOverlay';

/** The first Android that draws apps under the system's bars. */
const EDGE_TO_EDGE_FROM = 34;
/** Their bar has a line that tells what happens. */
const routesWithBar: ReadonlySet<Route | null> = new Set(['/ready', '/call', '/conference', '/preview']);

/** The frame around every screen, and the layers that lie over all of them. */
export const rootDrawing = operations({
  _draw(): ReactNode {
    const ground = findGround();
    return (
      <SafeAreaInsetsContext.Provider value={this.state.insets}>
        <PaperProvider theme={getAppPaperTheme()} settings={paperSettings}>
          <View style={styles.whole}>
            {ground ? <Picture address={ground} alt="" resizeMode="repeat" style={styles.ground} /> : null}
            <View style={[styles.frame, marginsOfFrame(this)]} onLayout={this._frameLaidOut}>
              <View style={[styles.body, this._bodyPadding()]}>
                <WindowEdgesContext value={windowEdges(this)}>{drawLayers(this)}</WindowEdgesContext>
              </View>
            </View>
          </View>
        </PaperProvider>
      </SafeAreaInsetsContext.Provider>
    );
  },

  /** Nothing shows until the app knows whether somebody is signed in. */
  main(): ReactNode {
    return null;
  },

  notFound(): ReactNode {
    return <StatusBox title="404" message="Oops, the page your looking for can't found" level="danger" />;
  },

  _bodyPadding(): { paddingTop?: number; paddingBottom?: number; paddingRight?: number } {
    if (phone.device.os !== 'ios') return {};
    const { bottom, right, top } = this.state.insets;
    return { paddingTop: top, paddingBottom: bottom, paddingRight: right };
  },

  _frameLaidOut({ nativeEvent }: LayoutChangeEvent): void {
    this._detectOrientation(nativeEvent.layout);
  },

  _showInNavigationBar(text: string | null): void {
    if (text !== this.state.navbarSystemMessage) this.setState({ navbarSystemMessage: text });
  },
});

/** None at the start: day or night is the account's choice, and until that is read the phone's own start screen stays. */
function findGround(): string | null {
  if (routerHistory.path === '/') return null;
  return darkMode.getTheme().isDark ? darkLinen : lightLinen;
}

/** Null for one's own log, sent from another device. */
function attachedLogSender(root: Nuvra): string | null {
  const { accountId, attachedLogUri } = root.state;
  return attachedLogUri !== accountId ? attachedLogUri : null;
}

function drawLayers(root: Nuvra): ReactNode {
  const { fullScreen, isTablet, journalSyncActive, lastSyncId, orientation, selectedContact } = root.state;
  const text = loadingText(root.state, root.currentRoute);
  const atHome = root.currentRoute === '/ready';
  return (
    <>
      {journalSyncActive && !lastSyncId && !selectedContact ? <SyncOverlay /> : null}
      <LoadingScreen text={text} show={Boolean(text)} orientation={orientation} isTablet={isTablet} />
      <Fragment key={screenKey(root)}>{drawRoute(root)}</Fragment>
      <Fragment key={objectSerial(root)}>
        <NotificationCenter
          ref={root.notificationCenterRef}
          inChatView={atHome && selectedContact !== null}
          useNavbar={routesWithBar.has(root.currentRoute) && !fullScreen}
          onSystemMessageChanged={root._showInNavigationBar}
        />
        {drawDialogs(root)}
      </Fragment>
    </>
  );
}

/** What is open or half written goes with its account. Only the sign-in form stays: it is how another one comes. */
const screenKey = (root: Nuvra): string =>
  routerHistory.path === '/login' ? '/login' : `${routerHistory.path} ${objectSerial(root)}`;

/** Those that any screen may open. Above the phone's lock, what was open before waits. */
function drawDialogs(root: Nuvra): ReactNode {
  if (root.phoneWasLocked) return <ThemedAlertHost />;
  const { accountInfo, infoModalMessage, infoModalTitle, infoModalVisible } = root.state;
  const { locationDisclosurePending, showSetCallerIdModal } = root.state;
  return (
    <>
      <SetCallerIdModal
        show={showSetCallerIdModal}
        close={() => root.setState({ showSetCallerIdModal: false })}
        setServerCallerId={root.setServerCallerId}
        setMyAccountPhoneNumber={root.setMyAccountPhoneNumber}
        readDevicePhoneNumber={root.readDevicePhoneNumber}
        serverCallerId={accountInfo?.pstn?.caller_id ?? ''}
      />
      <InfoModal
        show={infoModalVisible}
        title={infoModalTitle}
        message={infoModalMessage}
        close={() => root.setState({ infoModalVisible: false })}
      />
      <ShowLogsModal
        show={root.state.showLogsModal}
        logs={root.state.logs}
        attachedLogContent={root.state.attachedLogContent}
        subtitle={attachedLogSender(root)}
        orientation={root.state.orientation}
        account={root.state.accountId}
        contacts={root.state.allContacts}
        devMode={Boolean(root.state.accountSetting['device']?.['devMode'])}
        close={root.hideLogsModal}
        refresh={root.refreshLogs}
        purgeLogs={root.purgeLogs}
        requestSupportFromLogs={root.requestSupportFromLogs}
      />
      <QosSummaryModal
        show={root.state.showQosSummaryModal}
        callid={root.state.qosSummaryCallid}
        report={root.state.qosSummaryReport}
        html={root.state.qosSummaryHtml}
        traceUrl={root.state.qosSummaryTraceUrl}
        account={root.state.accountId}
        insets={root.state.insets}
        requestSupportFromLogs={root.requestSupportFromLogs}
        close={() => root.setState({ showQosSummaryModal: false })}
      />
      <LocationPrivacyDisclosureModal
        show={locationDisclosurePending !== null}
        onContinue={() => locationDisclosurePending?.onContinue()}
        onCancel={() => locationDisclosurePending?.onCancel()}
      />
      {root.state.guidePoint ? (
        <PointerGuideOverlay point={root.state.guidePoint} onDone={() => root.setState({ guidePoint: null })} />
      ) : null}
      <ThemedAlertHost />
    </>
  );
}

function drawRoute(root: Nuvra): ReactNode {
  switch (routerHistory.path) {
    case '/':
      return root.main();
    case '/login':
      return root.login();
    case '/logout':
      return <SignOut signOut={root.logout} />;
    case '/ready':
      return root.ready();
    case '/call':
      return root.call();
    case '/conference':
      return root.conference();
    case '/preview':
      return root.preview();
    default:
      return root.notFound();
  }
}

function marginsOfFrame(root: Nuvra): FrameMargins {
  const { fullscreen, isFolded } = root.state;
  if (phone.device.os !== 'android' || phone.device.apiLevel < EDGE_TO_EDGE_FROM) return {};
  return frameMargins({
    insets: root.state.insets,
    windowHeight: phone.window.size().height,
    isLandscape: root.isLandscape,
    isFolded: isFolded === true,
    fullscreen,
  });
}

/** What the frame keeps clear of. On iOS, screens begin at the left edge all the same. */
function windowEdges(root: Nuvra): WindowEdges {
  const { marginBottom = 0, marginLeft = 0, marginRight = 0, marginTop = 0 } = marginsOfFrame(root);
  const { paddingBottom = 0, paddingRight = 0, paddingTop = 0 } = root._bodyPadding();
  const outside = {
    top: marginTop + paddingTop,
    right: marginRight + paddingRight,
    bottom: marginBottom + paddingBottom,
    left: marginLeft,
  };
  return { outside, covered: phone.device.os === 'ios' ? { ...outside, left: root.state.insets.left } : outside };
}

const styles = StyleSheet.create({
  whole: { flex: 1, width: '100%', height: '100%' },
  ground: { ...StyleSheet.absoluteFill, zIndex: -1 },
  frame: { flex: 1, justifyContent: 'center' },
  body: { ...StyleSheet.absoluteFill, flexDirection: 'column', alignItems: 'stretch' },
});
