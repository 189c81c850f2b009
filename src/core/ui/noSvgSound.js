export default null; // what react-native-svg plays when a shape is pressed
