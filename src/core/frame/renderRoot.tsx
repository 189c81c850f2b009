import { Fragment, type ReactNode } from 'react';
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native';
import { PaperProvider } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { SetCallerIdModal } from '../../accounts/SetCallerIdModal';
import darkLinen from '../../app/assets/images/dark_linen.png';
import lightLinen from '../../app/assets/images/light_linen.png';
import { ShowLogsModal } from '../../diagnostics/ShowLogsModal';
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

/** The frame around every screen, and the layers that lie over all of them. */
export const rootDrawing = operations({
  _draw(): ReactNode {
    const ground = findGround();
    return (
      <SafeAreaInsetsContext.Provider value={this.state.insets}>
        <PaperProvider theme={getAppPaperTheme()} settings={paperSettings}>
          <View style={styles.whole}>
            {ground ? <Picture address={ground} alt="" resizeMode="repeat" style={styles.ground} /> : null}
            <View style={[styles.frame, this._frameMargins()]} onLayout={this._frameLaidOut}>
              <View style={[styles.body, this._bodyPadding()]}>
                <WindowEdgesContext value={this._windowEdges()}>{this._drawLayers()}</WindowEdgesContext>
              </View>
            </View>
          </View>
        </PaperProvider>
      </SafeAreaInsetsContext.Provider>
    );
  },

  _drawLayers(): ReactNode {
    const { fullScreen, isTablet, journalSyncActive, lastSyncId, orientation, selectedContact } = this.state;
    const text = loadingText(this.state, this.currentRoute);
    const atHome = this.currentRoute === '/ready';
    return (
      <>
        {journalSyncActive && !lastSyncId && !selectedContact ? <SyncOverlay /> : null}
        <LoadingScreen text={text} show={Boolean(text)} orientation={orientation} isTablet={isTablet} />
        <Fragment key={routerHistory.path}>{this._drawRoute()}</Fragment>
        <NotificationCenter
          ref={this.notificationCenterRef}
          inChatView={atHome && selectedContact !== null}
          useNavbar={routesWithBar.has(this.currentRoute) && !fullScreen}
          onSystemMessageChanged={this._showInNavigationBar}
        />
        {this._drawDialogs()}
      </>
    );
  },

  /** Those that any screen may open. Above the phone's lock, what was open before waits. */
  _drawDialogs(): ReactNode {
    if (this.phoneWasLocked) return <ThemedAlertHost />;
    const { accountInfo, infoModalMessage, infoModalTitle, infoModalVisible } = this.state;
    const { locationDisclosurePending, showSetCallerIdModal } = this.state;
    return (
      <>
        <SetCallerIdModal
          show={showSetCallerIdModal}
          close={() => this.setState({ showSetCallerIdModal: false })}
          setServerCallerId={this.setServerCallerId}
          setMyAccountPhoneNumber={this.setMyAccountPhoneNumber}
          readDevicePhoneNumber={this.readDevicePhoneNumber}
          serverCallerId={accountInfo?.pstn?.caller_id ?? ''}
        />
        <InfoModal
          show={infoModalVisible}
          title={infoModalTitle}
          message={infoModalMessage}
          close={() => this.setState({ infoModalVisible: false })}
        />
        <ShowLogsModal
          show={this.state.showLogsModal}
          logs={this.state.logs}
          attachedLogContent={this.state.attachedLogContent}
          subtitle={attachedLogSender(this)}
          orientation={this.state.orientation}
          account={this.state.accountId}
          contacts={this.state.allContacts}
          devMode={Boolean(this.state.accountSetting['device']?.['devMode'])}
          close={this.hideLogsModal}
          refresh={this.refreshLogs}
          purgeLogs={this.purgeLogs}
          requestSupportFromLogs={this.requestSupportFromLogs}
        />
        <QosSummaryModal
          show={this.state.showQosSummaryModal}
          callid={this.state.qosSummaryCallid}
          report={this.state.qosSummaryReport}
          html={this.state.qosSummaryHtml}
          traceUrl={this.state.qosSummaryTraceUrl}
          account={this.state.accountId}
          insets={this.state.insets}
          requestSupportFromLogs={this.requestSupportFromLogs}
          close={() => this.setState({ showQosSummaryModal: false })}
        />
        <LocationPrivacyDisclosureModal
          show={locationDisclosurePending !== null}
          onContinue={() => locationDisclosurePending?.onContinue()}
          onCancel={() => locationDisclosurePending?.onCancel()}
        />
        {this.state.guidePoint ? (
          <PointerGuideOverlay point={this.state.guidePoint} onDone={() => this.setState({ guidePoint: null })} />
        ) : null}
        <ThemedAlertHost />
      </>
    );
  },

  _drawRoute(): ReactNode {
    switch (routerHistory.path) {
      case '/':
        return this.main();
      case '/login':
        return this.login();
      case '/logout':
        return <SignOut signOut={this.logout} />;
      case '/ready':
        return this.ready();
      case '/call':
        return this.call();
      case '/conference':
        return this.conference();
      case '/preview':
        return this.preview();
      default:
        return this.notFound();
    }
  },

  /** Nothing shows until the app knows whether somebody is signed in. */
  main(): ReactNode {
    return null;
  },

  notFound(): ReactNode {
    return <StatusBox title="404" message="Oops, the page your looking for can't found" level="danger" />;
  },

  _frameMargins(): FrameMargins {
    const { fullscreen, isFolded } = this.state;
    if (phone.device.os !== 'android' || phone.device.apiLevel < EDGE_TO_EDGE_FROM) return {};
    return frameMargins({
      insets: this.state.insets,
      windowHeight: phone.window.size().height,
      isLandscape: this.isLandscape,
      isFolded: isFolded === true,
      fullscreen,
    });
  },

  /** What the frame keeps clear of. On iOS, screens begin at the left edge all the same. */
  _windowEdges(): WindowEdges {
    const { marginBottom = 0, marginLeft = 0, marginRight = 0, marginTop = 0 } = this._frameMargins();
    const { paddingBottom = 0, paddingRight = 0, paddingTop = 0 } = this._bodyPadding();
    const outside = {
      top: marginTop + paddingTop,
      right: marginRight + paddingRight,
      bottom: marginBottom + paddingBottom,
      left: marginLeft,
    };
    return { outside, covered: phone.device.os === 'ios' ? { ...outside, left: this.state.insets.left } : outside };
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

/** With a line that tells what happens. */
const routesWithBar: ReadonlySet<Route | null> = new Set(['/ready', '/call', '/conference', '/preview']);

const styles = StyleSheet.create({
  whole: { flex: 1, width: '100%', height: '100%' },
  ground: { ...StyleSheet.absoluteFill, zIndex: -1 },
  frame: { flex: 1, justifyContent: 'center' },
  body: { ...StyleSheet.absoluteFill, flexDirection: 'column', alignItems: 'stretch' },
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
