/** Takes the files that are dropped on what it holds, and shows that it would. */
import { type DragEvent, type ReactNode, useState } from 'react';
import { styled } from 'styled-components';
import { MivraIcon } from '../icons';

interface Props {
  readonly onDrop: (files: File[]) => void;
  readonly children: ReactNode;
}

export function MivraFileDropzone({ onDrop, children }: Props) {
  const [isDraggingFile, setIsDraggingFile] = useState(false);
  return (
    <Area
      onDragEnter={event => {
        take(event);
        setIsDraggingFile(event.dataTransfer.items.length > 0);
      }}
      onDragOver={take}
      onDragLeave={event => {
        take(event);
        // It also comes when the pointer only moves on to another element in here.
        if (!event.currentTarget.contains(event.relatedTarget as Element | null)) {
          setIsDraggingFile(false);
        }
      }}
      onDrop={event => {
        take(event);
        setIsDraggingFile(false);
        onDrop([...event.dataTransfer.files]);
      }}
    >
      {children}
      {isDraggingFile && (
        <Cover>
          <MivraIcon iconType="circlePlus" iconSize="max" />
        </Cover>
      )}
    </Area>
  );
}

/** The browser would open the file in place of the program. */
function take(event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

const Area = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-height: 0;
  position: relative;
`;

const Cover = styled.div`
  align-items: center;
  background: var(--color-clickable-hovered);
  border: 4px dashed var(--color-accent);
  border-radius: 16px;
  color: var(--color-accent);
  display: flex;
  inset: 0 16px 6px;
  justify-content: center;
  opacity: 0.5;
  pointer-events: none;
  position: absolute;
  z-index: 40;
`;
