/** The main panel while no settings show: the open conversation, or what stands in its place. */
export function SmartMivraConversation(): React.ReactNode {
  return null;
}
