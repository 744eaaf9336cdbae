/** The column in which the recovery phrase stands, and what asks for the password before it. */
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getTheme } from '../../state/theme';

export const SecretPage = styled.div`
  align-items: center;
  display: flex;
  flex-direction: column;
  padding: 10px 0 16px;
  text-align: center;

  > * {
    flex: none;
    max-width: 400px;
    width: 100%;
  }
  > h3 {
    margin: 18px 0 16px;
  }
  > button {
    margin-top: 16px;
  }

  /* What is to be read or typed matters more. */
  @container (height < 560px) {
    > img {
      display: none;
    }
  }
`;

interface Props {
  /** File names. */
  readonly dark: string;
  readonly light: string;
}

export function ThemePicture({ dark, light }: Props) {
  const file = useSelector(getTheme) === 'dark' ? dark : light;
  return <img src={`images/mivra/${file}`} alt="" style={{ height: 130, width: 160 }} />;
}
