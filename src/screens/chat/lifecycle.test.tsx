import { expect, test } from 'vitest';
import { drawChat, text } from '../../../test/chatOnPhone';

test('the back button closes the message menu, then the emoji picker, and then leaves the chat to others', async () => {
  const { leave, phone, screen, settle } = await drawChat({ contactMessages: [text(1)] });
  const open = (): boolean[] => [screen.state.messageMenu !== null, screen.state.emojiPickerVisible];
  const pressBack = (): Promise<void> => settle(() => phone.controls.pressBack());
  await settle(() => {
    screen.setState({ emojiPickerVisible: true });
    screen.onLongMessagePress(text(1));
  });
  expect(open()).toEqual([true, true]);
  await pressBack();
  expect(open()).toEqual([false, true]);
  await pressBack();
  expect(open()).toEqual([false, false]);
  expect(phone.controls.view().appState).toBe('active');
  await pressBack();
  expect(phone.controls.view().appState).toBe('background');
  await leave();
});
