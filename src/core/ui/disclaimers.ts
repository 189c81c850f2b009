import { getAccountSetting, setAccountSetting } from './accountSettingsBridge';

/** What the user has to agree to before something happens that touches others. Kept with the account's settings. */
export interface Disclaimer {
  readAcknowledged(): boolean;
  /** In milliseconds since 1970; 0 when it isn't known. */
  readAcknowledgedAt(): number;
  setAcknowledged(): Promise<void>;
  clearAcknowledged(): Promise<void>;
}

function disclaimer(name: string): Disclaimer {
  const path = `disclaimers.${name}`;
  const store = async (agreed: boolean, at: number): Promise<void> => {
    await setAccountSetting(path, agreed);
    await setAccountSetting(`${path}At`, at);
  };
  return {
    readAcknowledged: () => getAccountSetting(path) === true,
    readAcknowledgedAt() {
      const at = getAccountSetting(`${path}At`);
      return typeof at === 'number' && at > 0 ? at : 0;
    },
    setAcknowledged: () => store(true, Date.now()),
    clearAcknowledged: () => store(false, 0),
  };
}

export const locationDisclaimer = disclaimer('locationPolicy');
export const callRecordingDisclaimer = disclaimer('callRecording');
export const conferenceRecordingDisclaimer = disclaimer('conferenceRecording');
