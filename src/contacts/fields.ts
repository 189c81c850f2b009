export const contactsFields = () => ({
  _abBootAt: Date.now(),
});
