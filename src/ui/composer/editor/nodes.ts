/** What a text can hold beside the editor kit's own nodes. */
import {
  $create,
  $getState,
  $isTextNode,
  $setState,
  createState,
  DecoratorNode,
  ElementNode,
  type LexicalNode,
  type TextNode,
} from 'lexical';
import type { Mention } from './mention-form';

const idState = createState('id', { parse: String });
const displayState = createState('display', { parse: String });

/** A member of a group that is spoken to. The caret steps over it. */
export class MentionNode extends DecoratorNode<null> {
  override $config() {
    return this.config('mention', {
      extends: DecoratorNode,
      stateConfigs: [
        { stateConfig: idState, flat: true },
        { stateConfig: displayState, flat: true },
      ],
    });
  }

  getMention(): Mention {
    return { id: $getState(this, idState), display: $getState(this, displayState) };
  }

  override getTextContent(): string {
    return `@${this.getMention().display}`;
  }

  override createDOM(): HTMLElement {
    // The name must not decide in which direction the text runs.
    const element = document.createElement('bdi');
    element.className = 'mention-node';
    element.textContent = this.getTextContent();
    return element;
  }

  override updateDOM(): boolean {
    return false;
  }

  /** Selected alone, it would swallow what is typed next. */
  override isKeyboardSelectable(): boolean {
    return false;
  }
}

export const $isMentionNode = (node: LexicalNode | null | undefined): node is MentionNode =>
  node instanceof MentionNode;

export function $createMentionNode({ id, display }: Mention): MentionNode {
  const node = $create(MentionNode);
  $setState(node, idState, id);
  $setState(node, displayState, display);
  return node;
}

/** Lines of code. Nothing in them is markup. */
export class CodeBlockNode extends ElementNode {
  override $config() {
    return this.config('codeblock', { extends: ElementNode });
  }

  override createDOM(): HTMLElement {
    const element = document.createElement('code');
    element.className = 'code-block';
    element.spellcheck = false;
    return element;
  }

  override updateDOM(): boolean {
    return false;
  }
}

export const $isCodeBlockNode = (node: LexicalNode | null | undefined): node is CodeBlockNode =>
  node instanceof CodeBlockNode;

export const $createCodeBlockNode = (): CodeBlockNode => $create(CodeBlockNode);

/** The one that the caret is in. */
export const $findCodeBlock = (node: LexicalNode): CodeBlockNode | undefined =>
  [node, node.getParent()].find($isCodeBlockNode);

/** The character of a marker that formats a text: it shows, and is deleted as one with its format. */
export const $isMarkerToken = (node: LexicalNode | null | undefined): node is TextNode =>
  $isTextNode(node) && node.isToken() && /^[`*_~]$/.test(node.getTextContent());
