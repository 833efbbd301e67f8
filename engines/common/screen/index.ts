export { EngineTable } from './engine-table'
export { Field, Note, Row, Section, SettingField, useAction } from './parts'
export { defineScreen, succeeded, useOperation, useScreen, useSettings, useText } from './screen'
export { ServiceModelList } from './service-model-list'
