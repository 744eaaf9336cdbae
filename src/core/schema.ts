/** The message schema: a type, `encode` and `decode` for every message of `protos/`. */
export { OstrelService } from './generated/ostrel-service';
