/** Offered by the message menu, in this order. */
export const QUICK_REACTIONS: readonly string[] =
  '❤️ 👍 😂 😮 😢 🙏 🔥 👏 😍 😎 🤔 😴 🥳 🤯 💯 ✅ ❌ 🙌 🤝 👀 😅 🤣 💪 🎉'.split(' ');
