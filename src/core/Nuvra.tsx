import { Component, type ReactNode } from 'react';
import { View } from 'react-native';
import { Text } from 'react-native-paper';
import { pushOperations } from '../push';
import { addOperations, bindMethods, type None, type Together, type Twice } from './assemble';
import { coreOperations } from '.';
import { firstFields, type RootFields } from './fields';
import { pendingOperations } from './pending';
import { type AppState, firstState } from './state';

const groups = [...coreOperations, ...pushOperations, ...pendingOperations] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface Nuvra extends Together<typeof groups>, RootFields {}

/** The one root object: it owns the state, and its operations live in the folders that they belong to. */
export class Nuvra extends Component<object, AppState> {
  override state: AppState;

  constructor(props: object) {
    super(props);
    Object.assign(this, firstFields());
    bindMethods(this, Component);
    this.state = firstState({}, false);
  }

  override render(): ReactNode {
    return (
      <View>
        <Text>Nuvra</Text>
      </View>
    );
  }
}
addOperations(Nuvra, groups);
