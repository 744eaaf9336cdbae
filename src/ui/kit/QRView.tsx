/** An account id as a QR code. Scanners want it dark on white, in every theme. */
import { QRCodeSVG } from 'qrcode.react';
import { styled } from 'styled-components';

export function QRView({ mivraID }: { readonly mivraID: string }) {
  return (
    <Frame>
      <QRCodeSVG value={mivraID} size={178} level="M" bgColor="#FFFFFF" fgColor="#1B1B1B" />
    </Frame>
  );
}

const Frame = styled.div`
  background: var(--color-qr-outer-bg);
  border-radius: 16px;
  line-height: 0;
  padding: 12px;
`;
