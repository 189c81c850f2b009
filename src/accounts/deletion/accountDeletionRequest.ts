import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { ACCOUNT_DELETE_REQUEST } from '../../foundation/contentTypes';
import { USER_AGENT } from '../../foundation/deviceTexts';
import { timestampedLog } from '../../foundation/log';
import { type Given, recordOf, textOf } from '../../foundation/outsideInput';
import { phone } from '../../platform/phone';
import { cancelDeleteAccount, requestDeleteAccount } from '../accountApi';
import { withSetting } from '../settings/settingRules';

const OPEN_FOR_MS = 48 * 60 * 60 * 1000;
const requestRecord = { section: 'deleteRequest', key: 'record' };

interface Request {
  client_request_id: string;
  client_timestamp: string;
  requester_entity: Record<string, string>;
}

/** Who asks: the owner is told in the mail that asks for confirmation. */
function describeRequester(): Record<string, string> {
  const { appVersion, brand, model, os, osVersion } = phone.device;
  return {
    user_agent: USER_AGENT,
    platform: os,
    os_version: osVersion,
    device_brand: brand,
    device_model: model,
    app_version: appVersion,
  };
}

/** The server deletes an account once its owner has confirmed that by mail. */
export const accountDeletionRequest = operations({
  async requestServerDeleteAccount(): Promise<{ email?: string; client_request_id?: string }> {
    const login = this._serverLogin();
    const request = {
      client_request_id: phone.crypto.uuid(),
      client_timestamp: new Date().toISOString(),
      requester_entity: describeRequester(),
    };
    const { client_request_id: requestId, client_timestamp: time, requester_entity: entity } = request;
    timestampedLog(
      '[delete-account] requesterEntity =',
      entity,
      '| clientRequestId =',
      requestId,
      '| clientTimestamp =',
      time,
    );
    const answer = await requestDeleteAccount({
      ...login,
      requesterEntity: request.requester_entity,
      clientRequestId: request.client_request_id,
      clientTimestamp: request.client_timestamp,
    });
    const email = textOf(answer['email']);
    timestampedLog(
      '[delete-account] OK | client_request_id =',
      requestId,
      '| timestamp =',
      time,
      '| email_sent_to =',
      email,
    );

    const record = { ...request, email_sent_to: email };
    await this._changeSettings(login.account, (settings) => withSetting(settings, requestRecord, record));
    if (this._isSignedIn(login.account)) announceDeletion(this, login.account, request, email);
    return { email: email ?? undefined, client_request_id: request.client_request_id };
  },

  async abortServerDeleteAccount(): Promise<Given> {
    const login = this._serverLogin();
    const { accountInfo, accountSetting } = this.state;
    const ownRecord = recordOf(accountSetting[requestRecord.section]?.[requestRecord.key]);
    const id = accountInfo?.delete_request?.client_request_id ?? textOf(ownRecord['client_request_id']);
    const request = id ?? '(none)';
    timestampedLog('[delete-account] aborting pending request for', login.account, '| client_request_id =', request);
    const answer = await cancelDeleteAccount({ ...login, clientRequestId: id ?? undefined });
    timestampedLog('[delete-account] abort OK | changed =', answer['changed'], '| full response:', answer);

    if (id && this._isSignedIn(login.account)) {
      timestampedLog('[delete-account] removing self-message | id =', id, '| uri =', login.account);
      this.deleteMessage(id, login.account, true).catch((error: Error) => {
        console.log('[delete-account] the self-message stays:', error.message);
      });
    }
    await this._changeSettings(login.account, (settings) => withSetting(settings, requestRecord, null));
    this.refreshAccountInfo({ force: true }).catch(() => undefined);
    return answer;
  },
});

function tellOwnDevices(root: Nuvra, account: string, request: Request, email_sent_to: string | null): void {
  const body = JSON.stringify({ ...request, sip_account: account, email_sent_to });
  const options = { id: request.client_request_id, timestamp: request.client_timestamp };
  const what = `| id = ${options.id} | contentType = ${ACCOUNT_DELETE_REQUEST} | len = ${body.length}`;
  timestampedLog('[delete-account] sending self-message', what);
  root.state.account?.sendMessage(account, body, ACCOUNT_DELETE_REQUEST, options, (error) => {
    if (error) console.log('[delete-account] self-message failed:', error.message);
  });
}

/** The user sees it at once, without waiting for the server's own record. */
function announceDeletion(root: Nuvra, account: string, request: Request, email: string | null): void {
  const expire_date = new Date(Date.parse(request.client_timestamp) + OPEN_FOR_MS).toISOString();
  const delete_request = { ...request, sip_account: account, expire_date };
  root.setState(({ accountInfo }) => ({ accountInfo: { ...accountInfo, delete_request } }));
  root.refreshAccountInfo({ force: true }).catch(() => undefined);
  if (root.canSend()) tellOwnDevices(root, account, request, email);
  else console.log('[delete-account] self-message skipped — account/sendMessage unavailable');
}
