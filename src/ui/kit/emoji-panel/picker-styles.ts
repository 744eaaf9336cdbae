/** What the picker's own settings leave open. It lies in a shadow tree, where the page's styles don't reach. */
export const pickerStyles = `
  #root,
  .sticky,
  .menu {
    background: var(--color-emoji-panel-bg);
  }
  .sticky {
    color: var(--color-b);
    padding-bottom: 4px;
  }
  .search input[type='search']:focus {
    box-shadow: inset 0 0 0 2px rgb(var(--em-rgb-accent));
  }
  #nav button {
    color: var(--color-emoji-header-icon);
  }
  #nav button:not(:hover, [aria-selected]) svg {
    opacity: 0.4;
  }
  .scroll:hover::-webkit-scrollbar-thumb,
  .scroll::-webkit-scrollbar-thumb {
    background: var(--color-scroll-bar-thumb);
    border-color: var(--color-emoji-panel-bg);
  }
  /* Far to the left, where the picker puts it, the window could be scrolled to in a language from right to left. */
  .sr-only {
    clip-path: inset(50%);
    left: 0;
  }
  :focus-visible:not(input) {
    outline: var(--focus-ring);
    outline-offset: -2px;
  }
`;
