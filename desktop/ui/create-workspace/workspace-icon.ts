// Friendly faces for a list of workspaces: easy to tell apart when they are small.
const ICONS =
  '🦊 🐙 🦀 🐢 🦉 🐳 🦔 🐝 🦋 🐌 🐞 🦎 🐠 🦜 🦩 🦚 🐧 🦆 🦢 🐸 🦁 🐯 🐼 🐨 🐰 🐻 🦝 🦥 🦦 🦫 🦭 🦄 🐴 🦌 🐘 🦒 🐫 🦙 🐑 🐿️ 🌲 🌵 🌴 🌻 🌷 🌼 🍀 🍁 🍄 🌈 🍋 🍉 🍓 🥝 🍍 🥥 🥑 🥕 🌶️ 🥐'.split(
    ' ',
  );

/** The emoji that stands beside a new workspace until its owner chooses another. */
export function randomWorkspaceIcon(): string {
  return ICONS[Math.floor(Math.random() * ICONS.length)]!;
}
